/*
 * Keeps what one listener in a room of many wants and answers the keeper's questions from it. Most
 * setters change a field and ask for a new pass; volumes and the output device go straight to the
 * player. In each pass the keeper first calls `lookAround`, which renews the translation check,
 * and then `decide` for each publication, which reads that check. After `cleanup` a requested pass
 * does nothing.
 */
import type { RemoteParticipant, RemoteTrackPublication, Room, VideoQuality } from 'livekit-client';
import { logger } from '../../core/log';
import { normaliseLanguageCode } from '../../core/net';
import type { OriginalVoiceSettings } from '../../core/volumes';
import { SubscriptionKeeper } from './subscriptionKeeper';
import { decideTrackSubscription } from './subscriptionRule';
import { NOTHING_CHECKED, type TranslationCheck, UntranslatedClock } from './untranslated';
import { VoicePlayer } from './voicePlayer';

export interface TrackSubscriptionOptions {
  translationEnabled: boolean;
  myLanguage: string;
  /** By identity, as far as they are known. */
  participantLanguages: Record<string, string>;
  originalVoice: OriginalVoiceSettings;
  translationVolumePercent: number;
  /** Empty or "default" for the system's own choice. */
  outputDeviceId?: string;
  /** Told the people whom nobody translates, in the order of their identities, at each change. */
  onSinTraduccion?(identities: string[]): void;
}

/**
 * Lets a person hear everybody in a joined room of many, each in the listener's language where somebody
 * translates, and see whoever has a tile. Lasts until `cleanup`, which comes before leaving the room.
 */
export class TrackSubscription {
  /**
   * Lives as long as the subscription, because it remembers since when each person has gone
   * without a translator.
   */
  private readonly clock = new UntranslatedClock();
  private readonly languages: Map<string, string>;
  private readonly player: VoicePlayer;
  private readonly keeper: SubscriptionKeeper;
  private readonly onSinTraduccion: TrackSubscriptionOptions['onSinTraduccion'];
  private originalVoice: OriginalVoiceSettings;
  private myLanguage: string;
  private translationEnabled: boolean;
  /** Null while everybody counts as visible. */
  private visible: ReadonlySet<string> | null = null;
  private check: TranslationCheck = NOTHING_CHECKED;
  private reported: string[] = [];

  constructor(room: Room, options: TrackSubscriptionOptions) {
    const { originalVoice, translationVolumePercent: translationPercent } = options;
    this.translationEnabled = options.translationEnabled;
    this.myLanguage = normaliseLanguageCode(options.myLanguage);
    // Normalised like `myLanguage`, since the two are later compared as plain strings.
    this.languages = new Map(
      Object.entries(options.participantLanguages).map(([identity, language]) => [
        identity,
        normaliseLanguageCode(language),
      ]),
    );
    // A copy, because the setters below write into it and the caller's object must stay as it was.
    this.originalVoice = { ...originalVoice };
    this.onSinTraduccion = options.onSinTraduccion;
    logger.call.log('🎬 [TrackSubscription] Configurando:', {
      translationEnabled: this.translationEnabled,
      myLanguage: this.myLanguage,
      participants: room.remoteParticipants.size,
      originalVoice,
      translationPercent,
    });
    this.player = new VoicePlayer(
      { translationPercent, originalVoicePercent: originalVoice.volumePercent },
      options.outputDeviceId,
    );
    // Has to come last: the keeper makes its first pass inside its constructor, so `lookAround`
    // and `decide` already run and need the fields above. `this.keeper` isn't set during that
    // pass, and `onSinTraduccion` may be called before the constructor returns.
    this.keeper = new SubscriptionKeeper(
      room,
      {
        lookAround: () => this.lookAround(room),
        decide: (publication, participant) => this.decide(publication, participant),
        // Null while everybody counts as visible, and the keeper then requests no quality.
        videoQuality: () => this.visible && videoQualityForTileCount(this.visible.size),
      },
      this.player,
    );
  }

  reapply(): void {
    this.keeper.reapply();
  }

  updateOriginalVoiceVolume(percent: number): void {
    this.originalVoice.volumePercent = percent;
    this.player.setVolumes({ originalVoicePercent: percent });
  }

  updateTranslationVolume(percent: number): void {
    this.player.setVolumes({ translationPercent: percent });
  }

  /**
   * Needs a pass, unlike a change of volume, because it decides whether the original voices are
   * received at all.
   */
  setOriginalVoiceEnabled(enabled: boolean): void {
    if (enabled === this.originalVoice.enabled) return;
    this.originalVoice.enabled = enabled;
    this.reapply();
  }

  setMyLanguage(language: string): void {
    const code = normaliseLanguageCode(language);
    if (code === this.myLanguage) return;
    this.myLanguage = code;
    this.reapply();
  }

  setTranslationEnabled(enabled: boolean): void {
    if (enabled === this.translationEnabled) return;
    this.translationEnabled = enabled;
    this.reapply();
  }

  setParticipantLanguage(identity: string, language: string): void {
    const code = normaliseLanguageCode(language);
    if (code === this.languages.get(identity)) return;
    this.languages.set(identity, code);
    this.reapply();
  }

  /** The people whose cameras have a tile on the screen; all of them when nobody is named. */
  setVisiblesEnLaRejilla(identities: readonly string[] | null): void {
    const visible = identities?.length ? new Set(identities) : null;
    // The set is new at each call, so it is compared by its members; the same tiles named again
    // cost no pass.
    if (hasSameMembers(visible, this.visible)) return;
    this.visible = visible;
    this.reapply();
  }

  setOutputDevice(deviceId: string): void {
    this.player.setOutputDevice(deviceId);
  }

  cleanup(): void {
    this.keeper.cleanup();
  }

  private lookAround(room: Room): number | undefined {
    // Without a language the clock drops its running times, so turning translation back on gives
    // everybody the full grace period again.
    const myLanguage = this.translationEnabled ? this.myLanguage : undefined;
    this.check = this.clock.check(room, myLanguage, this.languages);
    // Sorted, so that the order in which people joined can't look like a change. The first report
    // comes only once somebody is untranslated; a later return to nobody is reported as an empty
    // list.
    const untranslated = [...this.check.confirmados].sort();
    if (untranslated.join('\n') !== this.reported.join('\n')) {
      this.reported = untranslated;
      this.onSinTraduccion?.(untranslated);
    }
    // Makes the keeper look again when the shortest grace period ends: somebody uncovered for 2000
    // of the 6000 ms gives 4000.
    return this.check.volverAMirarEn;
  }

  private decide(
    { trackName, kind, source }: RemoteTrackPublication,
    { identity }: RemoteParticipant,
  ) {
    const peerLanguage = this.languages.get(identity);
    // `enLaRejilla` stays undefined while `visible` is null, and the rule refuses a camera only on
    // an explicit false.
    return decideTrackSubscription({
      identity,
      trackName: trackName ?? '',
      kind,
      source,
      myLanguage: this.myLanguage,
      peerLanguage,
      translationEnabled: this.translationEnabled,
      originalVoice: this.originalVoice,
      enLaRejilla: this.visible?.has(identity),
      sinTraduccion: this.isUntranslated(identity, peerLanguage),
    });
  }

  /** Undefined when nothing is known. */
  private isUntranslated(identity: string, language: string | undefined): boolean | undefined {
    // A person of known language counts as translated even during the grace period, so the voice
    // plays underneath, or not at all when original voices are off. Once confirmed as
    // untranslated, the same person is heard directly. Undefined also leads to direct sound.
    if (this.check.confirmados.has(identity)) return true;
    return language || this.check.sinIdiomaPeroTraducidos.has(identity) ? false : undefined;
  }
}

/** The values are the client's, which loads only with a room: low 0, medium 1, high 2. */
function videoQualityForTileCount(tileCount: number): VideoQuality {
  // More tiles mean a lower quality for each: 2 tiles get high, 3 to 6 medium, 7 or more low.
  if (tileCount <= 2) return 2;
  return tileCount <= 6 ? 1 : 0;
}

function hasSameMembers(one: ReadonlySet<string> | null, other: ReadonlySet<string> | null) {
  if (!one || !other) return one === other;
  // With equal sizes, checking one direction is enough, as a set holds no duplicates.
  return one.size === other.size && [...one].every((member) => other.has(member));
}
