import { logger } from '../log';
import { storage } from '../storage';
import { clampOriginalVoiceVolume, clampTranslationVolume } from './volumeLimits';

/** Whether people's own voices play under their translations, and how loud. */
export interface OriginalVoiceSettings {
  enabled: boolean;
  /** 0 to 50. */
  volumePercent: number;
}

export interface TranslationVolumeSettings {
  /** 5 to 100. */
  volumePercent: number;
}

const ORIGINAL_VOICE_KEY = '@original_voice_settings';
const TRANSLATION_VOLUME_KEY = '@translation_volume_settings';
/** Says that the old default has been looked for. Stays for good. */
const MIGRATED_KEY = '@translation_volume_migrated_v1';

const ORIGINAL_VOICE_DEFAULTS: OriginalVoiceSettings = { enabled: true, volumePercent: 10 };
const TRANSLATION_VOLUME_DEFAULTS: TranslationVolumeSettings = { volumePercent: 100 };
const OLD_TRANSLATION_DEFAULT_PERCENT = 40;
const ORIGINAL_VOICE_STEP_PERCENT = 10;

/**
 * How loud translations and the voices under them play, for every room and call of this person. Other
 * windows write these settings, too. Changes throw when they can't be stored: nobody must believe that
 * they were kept.
 */
export class VolumeSettingsService {
  private static readonly instance = new VolumeSettingsService();
  private originalVoice: OriginalVoiceSettings | null = null;
  private translationVolume: TranslationVolumeSettings | null = null;

  static getInstance(): VolumeSettingsService {
    return VolumeSettingsService.instance;
  }

  loadOriginalVoiceSettings(): OriginalVoiceSettings {
    if (this.originalVoice) return this.originalVoice;
    try {
      const stored = readStored(ORIGINAL_VOICE_KEY, ORIGINAL_VOICE_DEFAULTS);
      if (stored) {
        this.originalVoice = stored;
        logger.audio.log('Original voice settings loaded:', stored);
        return stored;
      }
      const settings = this.getDefaultOriginalVoiceSettings();
      logger.audio.log('No original voice settings found, using defaults:', settings);
      this.originalVoice = settings;
      this.saveOriginalVoiceSettings(settings);
      return settings;
    } catch (error) {
      logger.audio.error('Error loading original voice settings:', error);
      return this.getDefaultOriginalVoiceSettings();
    }
  }

  saveOriginalVoiceSettings(settings: OriginalVoiceSettings): void {
    store(ORIGINAL_VOICE_KEY, settings, 'original voice');
    this.originalVoice = settings;
    logger.audio.log('Original voice settings saved:', settings);
  }

  updateOriginalVoiceEnabled(enabled: boolean): void {
    this.saveOriginalVoiceSettings({ ...this.loadOriginalVoiceSettings(), enabled });
  }

  updateOriginalVoiceVolume(percent: number): void {
    const steps = Math.round(percent / ORIGINAL_VOICE_STEP_PERCENT);
    const volumePercent = clampOriginalVoiceVolume(steps * ORIGINAL_VOICE_STEP_PERCENT);
    this.saveOriginalVoiceSettings({ ...this.loadOriginalVoiceSettings(), volumePercent });
  }

  resetOriginalVoiceToDefaults(): void {
    this.saveOriginalVoiceSettings(this.getDefaultOriginalVoiceSettings());
  }

  getDefaultOriginalVoiceSettings(): OriginalVoiceSettings {
    return { ...ORIGINAL_VOICE_DEFAULTS };
  }

  clearCache(): void {
    this.clearOriginalVoiceCache();
    this.clearTranslationVolumeCache();
  }

  /** At the end of the session: the next person begins with the defaults. */
  olvidarLosAjustesDeQuienSeVa(): void {
    this.clearCache();
    storage.removeItem(ORIGINAL_VOICE_KEY);
    storage.removeItem(TRANSLATION_VOLUME_KEY);
  }

  clearOriginalVoiceCache(): void {
    this.originalVoice = null;
  }

  clearTranslationVolumeCache(): void {
    this.translationVolume = null;
  }

  loadTranslationVolumeSettings(): TranslationVolumeSettings {
    if (this.translationVolume) return this.translationVolume;
    try {
      const stored = readStored(TRANSLATION_VOLUME_KEY, TRANSLATION_VOLUME_DEFAULTS);
      if (!stored) {
        const settings = this.getDefaultTranslationVolumeSettings();
        logger.audio.log('No translation volume settings found, using defaults:', settings);
        this.translationVolume = settings;
        return settings;
      }
      if (isOldDefault(stored)) {
        const raised = { ...stored, ...TRANSLATION_VOLUME_DEFAULTS };
        logger.audio.log('Volumen de traducción: se sube el defecto viejo (40) al nuevo', raised);
        this.translationVolume = raised;
        this.saveTranslationVolumeSettings(raised);
        return raised;
      }
      this.translationVolume = stored;
      logger.audio.log('Translation volume settings loaded:', stored);
      return stored;
    } catch (error) {
      logger.audio.error('Error loading translation volume settings:', error);
      return this.getDefaultTranslationVolumeSettings();
    }
  }

  saveTranslationVolumeSettings(settings: TranslationVolumeSettings): void {
    store(TRANSLATION_VOLUME_KEY, settings, 'translation volume');
    storage.setItem(MIGRATED_KEY, 'sí');
    this.translationVolume = settings;
    logger.audio.log('Translation volume settings saved:', settings);
  }

  updateTranslationVolume(percent: number): void {
    const volumePercent = clampTranslationVolume(percent);
    this.saveTranslationVolumeSettings({ ...this.loadTranslationVolumeSettings(), volumePercent });
  }

  resetTranslationVolumeToDefaults(): void {
    this.saveTranslationVolumeSettings(this.getDefaultTranslationVolumeSettings());
  }

  getDefaultTranslationVolumeSettings(): TranslationVolumeSettings {
    return { ...TRANSLATION_VOLUME_DEFAULTS };
  }
}

export const volumeSettingsService = VolumeSettingsService.getInstance();

// A meeting or a call in a window of its own changes them, too.
window.addEventListener('storage', () => volumeSettingsService.clearCache());

/** Null when nothing is stored; throws when it can't be read. */
function readStored<Settings extends object>(key: string, defaults: Settings): Settings | null {
  const text = storage.getItem(key);
  return text === null ? null : { ...defaults, ...JSON.parse(text) };
}

/** `storage` would only log the failure. */
function store(key: string, settings: object, what: string): void {
  try {
    localStorage.setItem(key, JSON.stringify(settings));
  } catch (error) {
    logger.audio.error(`Error saving ${what} settings:`, error);
    throw error;
  }
}

/** Translations once began at 40 %. What was chosen since is no such default. */
function isOldDefault({ volumePercent }: TranslationVolumeSettings): boolean {
  return (
    storage.getItem(MIGRATED_KEY) === null && volumePercent === OLD_TRANSLATION_DEFAULT_PERCENT
  );
}
