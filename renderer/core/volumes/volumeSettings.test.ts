import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { volumeSettingsService as settings } from './volumeSettings';

const VOICE = '@original_voice_settings';
const TRANSLATION = '@translation_volume_settings';
const MIGRATED = '@translation_volume_migrated_v1';

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
  settings.clearCache();
});

const storedVoice = () => JSON.parse(localStorage.getItem(VOICE) ?? 'null');

describe('the original voice', () => {
  it('begins quietly, and keeps each change but never that of somebody who left', () => {
    expect(settings.loadOriginalVoiceSettings()).toEqual({ enabled: true, volumePercent: 10 });
    expect(localStorage.getItem(VOICE)).toBe('{"enabled":true,"volumePercent":10}');
    settings.updateOriginalVoiceEnabled(false);
    settings.updateOriginalVoiceVolume(30);
    expect(storedVoice()).toEqual({ enabled: false, volumePercent: 30 });

    settings.olvidarLosAjustesDeQuienSeVa();
    expect(storedVoice()).toBeNull();
    expect(settings.loadOriginalVoiceSettings()).toEqual({ enabled: true, volumePercent: 10 });
  });

  it.each([
    [14, 10],
    [15, 20],
    [-3, 0],
    [75, 50],
  ])('takes %d percent as %d', (asked, kept) => {
    settings.updateOriginalVoiceVolume(asked);
    expect(storedVoice().volumePercent).toBe(kept);
  });

  it.each(['{"enabled"', 'null', '{}'])('can be heard when %s is stored', (text) => {
    localStorage.setItem(VOICE, text);
    expect(settings.loadOriginalVoiceSettings()).toEqual({ enabled: true, volumePercent: 10 });
  });

  it('keeps what another window has changed', () => {
    settings.loadOriginalVoiceSettings();
    localStorage.setItem(VOICE, '{"enabled":false,"volumePercent":40}');
    window.dispatchEvent(new Event('storage'));
    settings.updateOriginalVoiceVolume(20);
    expect(storedVoice()).toEqual({ enabled: false, volumePercent: 20 });
  });

  it('tells when a change can not be kept, and stays as it was', () => {
    settings.loadOriginalVoiceSettings();
    const full = new DOMException('full', 'QuotaExceededError');
    vi.stubGlobal('localStorage', {
      setItem() {
        throw full;
      },
    });
    expect(() => settings.updateOriginalVoiceEnabled(false)).toThrow(full);
    expect(settings.loadOriginalVoiceSettings().enabled).toBe(true);
  });
});

describe('the volume of translations', () => {
  const load = () => {
    settings.clearCache();
    return settings.loadTranslationVolumeSettings().volumePercent;
  };

  it('is full until somebody changes it, within its limits', () => {
    expect(load()).toBe(100);
    expect(localStorage.getItem(TRANSLATION)).toBeNull();
    settings.updateTranslationVolume(2.4);
    expect(load()).toBe(5);
    settings.updateTranslationVolume(57.5);
    expect(load()).toBe(58);
  });

  it('is raised once from the default of earlier versions', () => {
    localStorage.setItem(TRANSLATION, '{"volumePercent":40}');
    expect(load()).toBe(100);
    expect(localStorage.getItem(MIGRATED)).toBe('sí');
    settings.updateTranslationVolume(40);
    expect(load()).toBe(40);
  });
});
