import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SOUND_RENEWED_EVENT } from '../../../bridge';
import { renderHook } from '../../core/testing';
import { FakeRoom } from '../testing/fakeRoom';
import { TrackSubscription, type TrackSubscriptionOptions } from './trackSubscription';
import { type CallTracksOptions, useLiveKitTracks } from './useLiveKitTracks';
import { VoicePlayer } from './voicePlayer';

const OPTIONS: TrackSubscriptionOptions = {
  translationEnabled: true,
  myLanguage: 'es-ES',
  participantLanguages: { ana: 'fr' },
  originalVoice: { enabled: true, volumePercent: 10 },
  translationVolumePercent: 60,
};
const GRACE_MS = 6500;

let room: FakeRoom;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  room = new FakeRoom();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('in a room of many', () => {
  const enter = (options: Partial<TrackSubscriptionOptions> = {}) =>
    new TrackSubscription(room.asRoom, { ...OPTIONS, ...options });

  it('a person is heard directly while nobody translates, and quietly under the translation', () => {
    const onSinTraduccion = vi.fn();
    room.join('ana', 'voice');
    enter({ onSinTraduccion });
    expect(room.heard()).toEqual({ ana: 0.1 });
    expect(onSinTraduccion).not.toHaveBeenCalled();

    vi.advanceTimersByTime(GRACE_MS);
    expect(room.heard()).toEqual({ ana: 1 });
    expect(onSinTraduccion).toHaveBeenLastCalledWith(['ana']);

    room.join('translator_room#ana', 'translator_x_es', 'translator_x_en');
    vi.advanceTimersByTime(200);
    expect(room.heard()).toEqual({ ana: 0.1, translator_x_es: 0.6 });
    expect(onSinTraduccion).toHaveBeenLastCalledWith([]);
  });

  it('follows what the listener chooses, until it ends', () => {
    room.join('ana', 'voice');
    room.join('ben', 'voice');
    room.join('translator_room#ana', 'translator_x_es', 'translator_x_en');
    const subscription = enter();
    expect(room.heard()).toEqual({ ana: 0.1, ben: 1, translator_x_es: 0.6 });

    subscription.updateTranslationVolume(2);
    subscription.updateOriginalVoiceVolume(80);
    expect(room.heard()).toEqual({ ana: 0.5, ben: 1, translator_x_es: 0.05 });

    subscription.setMyLanguage('en');
    subscription.setOriginalVoiceEnabled(false);
    subscription.setParticipantLanguage('ben', 'en');
    vi.advanceTimersByTime(200);
    expect(room.heard()).toEqual({ ben: 1, translator_x_en: 0.05 });

    subscription.setTranslationEnabled(false);
    vi.advanceTimersByTime(200);
    expect(room.heard()).toEqual({ ana: 1, ben: 1 });

    subscription.cleanup();
    subscription.cleanup();
    subscription.setTranslationEnabled(true);
    vi.advanceTimersByTime(GRACE_MS);
    expect(room.heard()).toEqual({});
    expect(room.listenerCount).toBe(0);
  });

  it('takes the pictures that have a tile, and all shared screens at their best', () => {
    const camera = room.join('ana', 'screen_share').publish('camera');
    const hidden = room.join('ben', 'screen_share').publish('camera');
    const subscription = enter();
    subscription.setVisiblesEnLaRejilla(['ana', 'cleo', 'dan']);
    vi.advanceTimersByTime(200);
    expect([camera.isDesired, camera.servedQuality, hidden.isDesired]).toEqual([true, 1, false]);
    expect([...room.remoteParticipants.values()].map(sharesScreen)).toEqual([true, true]);

    for (const tiles of [
      ['cleo', 'dan', 'eva'],
      ['ana', 'cleo', 'dan'],
    ]) {
      subscription.setVisiblesEnLaRejilla(tiles);
      vi.advanceTimersByTime(200);
    }
    expect([camera.isDesired, camera.servedQuality]).toEqual([true, 1]);

    subscription.setVisiblesEnLaRejilla([]);
    vi.advanceTimersByTime(200);
    expect(hidden.isDesired).toBe(true);
  });

  it('asks once more for a voice that could not be had', () => {
    enter();
    const voice = room.join('ana').publish('voice');
    voice.isAvailable = false;
    vi.advanceTimersByTime(200);
    room.emit('trackSubscriptionFailed', voice.trackSid, room.remoteParticipants.get('ana'));
    voice.isAvailable = true;
    vi.advanceTimersByTime(2000);
    expect(room.heard()).toEqual({ ana: 0.1 });
  });

  it('plays where the listener wants it, the system default included', () => {
    const setSinkId = vi.fn(async () => {});
    Object.assign(HTMLAudioElement.prototype, { setSinkId });
    room.join('ana', 'voice');
    const subscription = enter({ outputDeviceId: 'headset' });
    subscription.setOutputDevice('headset');
    subscription.setOutputDevice('default');
    expect(setSinkId.mock.calls).toEqual([['headset'], ['']]);
    subscription.cleanup();
    Reflect.deleteProperty(HTMLAudioElement.prototype, 'setSinkId');
  });

  it.each([
    ['the system default', 'default', 0.1],
    ['nothing, where that is the headset of somebody else', 'none', 0],
  ] as const)(
    'plays through %s while the chosen headset is gone',
    async (_what, standIn, volume) => {
      const setSinkId = vi.fn(async () => {});
      Object.assign(HTMLAudioElement.prototype, { setSinkId });
      const headset = { kind: 'audiooutput', deviceId: 'headset' };
      const enumerateDevices = vi.fn(async () => [headset]);
      vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } });
      const player = new VoicePlayer(
        { translationPercent: 60, originalVoicePercent: 10 },
        'headset',
        standIn,
      );
      const voice = room.join('ana').publish('voice');
      voice.setSubscribed(true);
      player.play('voice', voice.track as never, 'original', 'ana');
      enumerateDevices.mockResolvedValue([]);
      await vi.advanceTimersByTimeAsync(2000);
      expect(voice.track?.volume).toBe(volume);
      enumerateDevices.mockResolvedValue([headset]);
      await vi.advanceTimersByTimeAsync(2000);
      expect(voice.track?.volume).toBe(0.1);
      expect(setSinkId.mock.calls).toEqual([['headset'], [''], ['headset']]);
      player.stopAll();
      vi.unstubAllGlobals();
      Reflect.deleteProperty(HTMLAudioElement.prototype, 'setSinkId');
    },
  );

  it('plays anew what has fallen silent with the sound server, as long as it is wanted', () => {
    const player = new VoicePlayer({ translationPercent: 60, originalVoicePercent: 10 });
    const voice = room.join('ana').publish('voice');
    voice.setSubscribed(true);
    player.play('voice', voice.track as never, 'original', 'ana');
    const [element] = [...(voice.track?.elements ?? [])];
    const attached = vi.fn();
    Object.defineProperty(element, 'srcObject', { get: () => 'voice', set: attached });
    dispatchEvent(new Event(SOUND_RENEWED_EVENT));
    expect(attached.mock.calls).toEqual([[null], ['voice']]);
    player.stopAll();
    attached.mockReset();
    dispatchEvent(new Event(SOUND_RENEWED_EVENT));
    expect(attached).not.toHaveBeenCalled();
  });

  it('starts the sound at the first press when the page may not play it yet', () => {
    room.canPlaybackAudio = false;
    const subscription = enter();
    const startAudio = vi.spyOn(room, 'startAudio');
    document.dispatchEvent(new Event('keydown'));
    document.dispatchEvent(new Event('pointerdown'));
    expect(startAudio).toHaveBeenCalledOnce();
    subscription.cleanup();
  });
});

describe('in a call between two', () => {
  const open = (options: Partial<CallTracksOptions> = {}) =>
    renderHook(useLiveKitTracks, {
      room: room.asRoom,
      translationEnabled: true,
      myLanguage: 'es',
      originalVoiceSettings: { enabled: true, volumePercent: 10 },
      translationVolumePercent: 60,
      ...options,
    });

  it('the other voice waits quietly for its translator, and is heard without one', async () => {
    room.join('ana', 'voice');
    const screen = await open();
    expect(room.heard()).toEqual({ ana: 0.1 });
    await act(async () => vi.advanceTimersByTime(GRACE_MS));
    expect(room.heard()).toEqual({ ana: 1 });
    room.join('translator_room#ana', 'translator_x_es');
    await act(async () => vi.advanceTimersByTime(200));
    expect(room.heard()).toEqual({ ana: 0.1, translator_x_es: 0.6 });
    await screen.unmount();
    expect(room.heard()).toEqual({});
  });

  it.each([
    [true, { ana: 0.1, translator_x_es: 0.6 }],
    [false, { ana: 1 }],
  ])(
    'all is silent while the call is muted, and as before after it (translated: %s)',
    async (translationEnabled, before) => {
      room.join('ana', 'voice');
      room.join('translator_room#ana', 'translator_x_es');
      const { shown, unmount } = await open({ translationEnabled });
      expect(room.heard()).toEqual(before);
      shown.current.updateOriginalVoiceVolume(0);
      shown.current.updateTranslationVolume(0);
      expect(Object.values(room.heard()).every((volume) => volume === 0)).toBe(true);
      shown.current.updateOriginalVoiceVolume(10);
      shown.current.updateTranslationVolume(60);
      expect(room.heard()).toEqual(before);
      await unmount();
    },
  );
});

/** At no lower quality than it is sent with. */
function sharesScreen({ trackPublications }: { trackPublications: FakePublications }): boolean {
  return [...trackPublications.values()].some(
    ({ source, isDesired, quality }) =>
      source === 'screen_share' && isDesired && quality === undefined,
  );
}

type FakePublications = Map<
  string,
  { source: string; isDesired: boolean; quality: number | undefined }
>;
