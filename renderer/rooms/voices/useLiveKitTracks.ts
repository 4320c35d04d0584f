import type { Room } from 'livekit-client';
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { normaliseLanguageCode } from '../../core/net';
import type { OriginalVoiceSettings } from '../../core/volumes';
import { isTranslatorBot } from '../conventions';
import { useLatest } from '../session/useLatest';
import { isCoveredByTranslator, listPublishedTracks } from './coverage';
import { type Listener, SubscriptionKeeper } from './subscriptionKeeper';
import { decideTrackSubscription, UNTRANSLATED_GRACE_MS } from './subscriptionRule';
import { VoicePlayer, type VoiceVolumes } from './voicePlayer';

export interface CallTracksOptions {
  room: Room | null;
  translationEnabled: boolean;
  myLanguage: string;
  peerLanguage?: string;
  originalVoiceSettings: OriginalVoiceSettings;
  /** 0 silences everything, the voices that nobody translates included. */
  translationVolumePercent?: number;
  outputDeviceId?: string;
}

interface CallTracks {
  reapplySubscriptions(): void;
  /** This one and the next store nothing; 0 percent of the translation silences the whole call. */
  updateTranslationVolume(percent: number): void;
  updateOriginalVoiceVolume(percent: number): void;
}

const DEFAULT_TRANSLATION_PERCENT = 40;

/** Lets the person hear the other side of a call between two, in their own language or directly. */
export function useLiveKitTracks(options: CallTracksOptions): CallTracks {
  const { room, translationEnabled, myLanguage, peerLanguage, outputDeviceId = '' } = options;
  const { enabled, volumePercent } = options.originalVoiceSettings;
  const { translationVolumePercent = DEFAULT_TRANSLATION_PERCENT } = options;
  const latest = useLatest(options);
  const playing = useRef<{ keeper: SubscriptionKeeper; player: VoicePlayer }>(null);

  useEffect(() => {
    if (!room) return;
    const { originalVoiceSettings, translationVolumePercent, outputDeviceId } = latest.current;
    const player = new VoicePlayer(
      {
        ...translationVolume(translationVolumePercent),
        originalVoicePercent: originalVoiceSettings.volumePercent,
      },
      outputDeviceId,
    );
    const keeper = new SubscriptionKeeper(room, createCallListener(room, latest), player);
    playing.current = { keeper, player };
    return () => {
      keeper.cleanup();
      playing.current = null;
    };
  }, [room, latest]);

  const reapplySubscriptions = useCallback(() => playing.current?.keeper.applyNow(), []);
  const updateTranslationVolume = useCallback((percent: number) => {
    playing.current?.player.setVolumes(translationVolume(percent));
  }, []);
  const updateOriginalVoiceVolume = useCallback((percent: number) => {
    playing.current?.player.setVolumes({ originalVoicePercent: percent });
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes who is heard
  useEffect(reapplySubscriptions, [translationEnabled, myLanguage, peerLanguage, enabled]);
  useEffect(
    () => updateTranslationVolume(translationVolumePercent),
    [updateTranslationVolume, translationVolumePercent],
  );
  useEffect(
    () => updateOriginalVoiceVolume(volumePercent),
    [updateOriginalVoiceVolume, volumePercent],
  );
  useEffect(() => playing.current?.player.setOutputDevice(outputDeviceId), [outputDeviceId]);

  return { reapplySubscriptions, updateTranslationVolume, updateOriginalVoiceVolume };
}

/**
 * For the first seconds of a call a translator is expected, and the other person plays quietly. After
 * them, whoever has no translator is heard directly.
 */
function createCallListener(room: Room, options: Readonly<RefObject<CallTracksOptions>>): Listener {
  const translatorDueAt = performance.now() + UNTRANSLATED_GRACE_MS;
  const isUntranslated = (identity: string, myLanguage: string) =>
    performance.now() >= translatorDueAt &&
    !isCoveredByTranslator(identity, myLanguage, listPublishedTracks(room));
  return {
    lookAround() {
      const remaining = translatorDueAt - performance.now();
      return remaining > 0 ? remaining : undefined;
    },
    decide({ trackName, kind, source }, { identity }) {
      const { translationEnabled, originalVoiceSettings, peerLanguage } = options.current;
      const myLanguage = normaliseLanguageCode(options.current.myLanguage);
      return decideTrackSubscription({
        identity,
        trackName: trackName ?? '',
        kind,
        source,
        myLanguage,
        peerLanguage: peerLanguage && normaliseLanguageCode(peerLanguage),
        translationEnabled,
        originalVoice: originalVoiceSettings,
        sinTraduccion: isTranslatorBot(identity) ? undefined : isUntranslated(identity, myLanguage),
      });
    },
  };
}

function translationVolume(
  percent = DEFAULT_TRANSLATION_PERCENT,
): Pick<VoiceVolumes, 'translationPercent' | 'isSilent'> {
  return { translationPercent: percent, isSilent: percent === 0 };
}
