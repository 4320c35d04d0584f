/*
 * Stands in for a LiveKit room in tests, with the same event names and the part of the interface
 * that the code under test uses. A test moves the remote people by hand; each move first updates
 * the maps and then emits the room's event, so a listener that reads the room finds it already
 * changed. Subscribing to a publication creates its track and ending the subscription drops it,
 * while the person's own devices go through the local participant. Everything emits synchronously.
 */
import type { Room, RoomOptions } from 'livekit-client';
import { encodeDataPacket } from '../conventions';

/**
 * Parameters of type never let listeners of any signature be registered.
 */
type Listener = (...values: never[]) => unknown;
type Kind = 'audio' | 'video';

class Emitter {
  private readonly listeners = new Map<string, Set<Listener>>();

  on(event: string, listener: Listener): this {
    // A set, so a listener added twice for one event is called and counted once.
    this.listeners.set(event, (this.listeners.get(event) ?? new Set()).add(listener));
    return this;
  }

  off(event: string, listener: Listener): this {
    this.listeners.get(event)?.delete(listener);
    return this;
  }

  emit(event: string, ...values: unknown[]): void {
    // Runs over a copy: a listener may remove itself or add others meanwhile, and those added wait
    // for the next event.
    for (const listener of [...(this.listeners.get(event) ?? [])]) listener(...(values as never[]));
  }

  get listenerCount(): number {
    // Lets a test prove that everything was unsubscribed; events whose sets have become empty add
    // 0.
    return [...this.listeners.values()].reduce((sum, { size }) => sum + size, 0);
  }
}

/** A media room without a server: other people come, publish and leave by the test's hand. */
export class FakeRoom extends Emitter {
  /** In their order, until a test empties the list. */
  static readonly opened: FakeRoom[] = [];
  state = 'disconnected';
  canPlaybackAudio = true;
  readonly remoteParticipants = new Map<string, FakeParticipant>();
  readonly localParticipant = new FakeLocalParticipant(this);

  constructor(readonly options: RoomOptions = {}) {
    super();
    FakeRoom.opened.push(this);
  }

  /** For what takes a real one. */
  get asRoom(): Room {
    // The cast switches off type checking, so a member of Room that the fake lacks shows up only
    // when the test runs.
    return this as unknown as Room;
  }

  async connect(..._where: unknown[]): Promise<void> {
    // Set before the event, so that listeners already read 'connected'.
    this.state = 'connected';
    this.emit('connected');
  }

  async disconnect(): Promise<void> {
    // A room that isn't connected emits nothing, so a second call stays silent.
    if (this.state === 'disconnected') return;
    this.state = 'disconnected';
    this.emit('disconnected', 1);
  }

  async simulateScenario(_scenario: string): Promise<void> {}

  async startAudio(): Promise<void> {
    this.canPlaybackAudio = true;
    this.emit('audioPlaybackChanged', true);
  }

  /** Somebody joins with tracks, each told by its name; a "camera" is a picture, all else is sound. */
  join(identity: string, ...tracks: string[]): FakeParticipant {
    const participant = new FakeParticipant(this, identity);
    // Entered before the event, and the tracks follow after it, so listeners meet the person first
    // and then each publication.
    this.remoteParticipants.set(identity, participant);
    this.emit('participantConnected', participant);
    for (const name of tracks) participant.publish(name);
    return participant;
  }

  leave(identity: string): void {
    const participant = this.remoteParticipants.get(identity);
    // Out of the map first, then the subscribed tracks end one by one, and the departure is told
    // last.
    this.remoteParticipants.delete(identity);
    for (const publication of participant?.trackPublications.values() ?? []) {
      publication.setSubscribed(false);
    }
    this.emit('participantDisconnected', participant);
  }

  /** Data comes from somebody, also from who has just gone; without a sender from the service itself. */
  receive(packet: object, sender = '', topic?: string): void {
    const bytes = encodeDataPacket({ ...packet });
    // Undefined for somebody who has gone or was never there; the identity still travels as the
    // last value of the event.
    const participant = this.remoteParticipants.get(sender);
    this.emit('dataReceived', bytes, participant, 0, topic, 0, sender);
  }

  /** The volume of every voice that plays, by the name of its track or else of its speaker. */
  heard(): Record<string, number> {
    const publications = [...this.remoteParticipants.values()].flatMap((participant) =>
      [...participant.trackPublications.values()].map(
        ({ trackName, track }) => [trackName || participant.identity, track] as const,
      ),
    );
    return Object.fromEntries(
      publications.flatMap(([name, track]) =>
        track && track.elements.size > 0 ? [[name, track.volume]] : [],
      ),
    );
  }
}

export class FakeParticipant extends Emitter {
  readonly sid: string;
  readonly trackPublications = new Map<string, FakePublication>();
  name = '';
  attributes: Record<string, string> = {};
  metadata = '';

  constructor(
    private readonly room: FakeRoom,
    readonly identity: string,
  ) {
    super();
    this.sid = `PA_${identity}`;
  }

  getTrackPublication(source: string): FakePublication | undefined {
    return [...this.trackPublications.values()].find(
      (publication) => publication.source === source,
    );
  }

  publish(name: string): FakePublication {
    const publication = new FakePublication(this.room, this, name);
    // The sid is made from identity and name, so publishing the same name again replaces the
    // earlier publication. Nothing is subscribed yet.
    this.trackPublications.set(publication.trackSid, publication);
    this.room.emit('trackPublished', publication, this);
    return publication;
  }
}

export class FakePublication {
  readonly trackSid: string;
  readonly trackName: string;
  readonly kind: Kind;
  readonly source: string;
  isDesired = false;
  isMuted = false;
  track: FakeTrack | undefined;
  quality: number | undefined;
  /** What the server knows of it: it forgets it with each subscription. */
  servedQuality: number | undefined;
  /** Whether the server gives the track to whoever wants it. */
  isAvailable = true;

  constructor(
    private readonly room: FakeRoom,
    private readonly participant: FakeParticipant,
    name: string,
  ) {
    // For 'ana', 'camera' becomes TR_ana_camera, a video from source 'camera'; 'voice' becomes
    // audio from 'microphone'. Only names beginning with 'translator_' are kept as trackName, the
    // others leave it empty.
    const isPicture = name === 'camera' || name === 'screen_share';
    this.trackSid = `TR_${participant.identity}_${name}`;
    this.trackName = name.startsWith('translator_') ? name : '';
    this.kind = isPicture ? 'video' : 'audio';
    this.source = isPicture ? name : 'microphone';
  }

  get isSubscribed(): boolean {
    // Wanting a track isn't enough: while the server withholds it, this stays false.
    return this.isDesired && this.track !== undefined;
  }

  setSubscribed(wanted: boolean): void {
    this.isDesired = wanted;
    if (!wanted) this.servedQuality = undefined;
    // Repeated calls emit nothing. If the track wasn't available, the wish stays, but a test that
    // makes it available must call this again to get the track.
    if (wanted && !this.track && this.isAvailable) {
      this.track = new FakeTrack(this.kind);
      this.room.emit('trackSubscribed', this.track, this, this.participant);
    } else if (!wanted && this.track) {
      const { track } = this;
      // Cleared before the event, so listeners see the publication without a track and get the old
      // one as a value.
      this.track = undefined;
      this.room.emit('trackUnsubscribed', track, this, this.participant);
    }
  }

  setVideoQuality(quality: number): void {
    // The quality outlives a subscription but servedQuality doesn't: after subscribing anew,
    // asking for the same quality sends nothing, and emitTrackUpdate is what tells the server
    // again.
    if (!this.isDesired || this.quality === quality) return;
    this.quality = quality;
    this.emitTrackUpdate();
  }

  emitTrackUpdate(): void {
    this.servedQuality = this.quality;
  }
}

class FakeTrack {
  volume = 1;
  readonly elements = new Set<unknown>();

  constructor(readonly kind: Kind) {}

  attach(element: unknown): void {
    this.elements.add(element);
  }

  detach(element: unknown): void {
    this.elements.delete(element);
  }

  setVolume(volume: number): void {
    this.volume = volume;
  }
}

interface OwnPublication {
  kind: Kind;
  source: string;
  track: FakeOwnTrack;
}

/** What a device of the person gives. */
export class FakeOwnTrack extends Emitter {
  mediaStreamTrack = { readyState: 'live', enabled: true };

  constructor(
    readonly source: string,
    private readonly onStop: () => void,
  ) {
    super();
  }

  stop(): void {
    // Marked as ended before onStop takes the publication off its participant.
    this.mediaStreamTrack.readyState = 'ended';
    this.onStop();
  }

  /** Another device takes over. */
  restart(): void {
    // A new object, so whoever held the earlier mediaStreamTrack must fetch it again after
    // 'restarted'. The publication stays on air.
    this.mediaStreamTrack = { readyState: 'live', enabled: true };
    this.emit('restarted', this);
  }
}

class FakeLocalParticipant extends Emitter {
  readonly identity = 'me';
  readonly trackPublications = new Map<string, OwnPublication>();
  /** Data that went to the others, or to some of them. */
  readonly published: { bytes: Uint8Array; to?: string[] }[] = [];

  constructor(private readonly room: FakeRoom) {
    super();
  }

  /** The person's own pictures have no tracks here. */
  getTrackPublication(): undefined {}

  get isMicrophoneEnabled(): boolean {
    // Read from the publications, so a track that stops by itself also switches this off.
    return this.trackPublications.has('audio');
  }

  get isCameraEnabled(): boolean {
    return this.trackPublications.has('video');
  }

  async setMicrophoneEnabled(enabled: boolean): Promise<void> {
    this.change('audio', enabled);
  }

  async setCameraEnabled(enabled: boolean): Promise<void> {
    this.change('video', enabled);
  }

  async unpublishTrack(track: OwnPublication['track']): Promise<void> {
    // Stopping is enough, because the track's callback removes its publication.
    track.stop();
  }

  async publishData(
    bytes: Uint8Array,
    options: { destinationIdentities?: string[] },
  ): Promise<void> {
    // Without receivers `to` is undefined, which means everybody.
    this.published.push({ bytes, to: options.destinationIdentities });
  }

  get audioTrackPublications() {
    // Keyed by kind, so it holds one entry at most, in a new map at each read.
    return new Map([...this.trackPublications].filter(([, { kind }]) => kind === 'audio'));
  }

  /** The kinds that are on air. */
  get onAir(): Kind[] {
    return [...this.trackPublications.values()].map(({ kind }) => kind);
  }

  private change(kind: Kind, enabled: boolean): void {
    // Switching on makes a new track each time. Switching off only removes the publication: its
    // track isn't stopped and no event is emitted.
    if (enabled) this.publish(kind, kind === 'audio' ? 'microphone' : 'camera');
    else this.trackPublications.delete(kind);
  }

  private publish(kind: Kind, source: string): void {
    const track = new FakeOwnTrack(source, () => this.trackPublications.delete(kind));
    const publication = { kind, source, track };
    // Stored before the event, so a listener already finds the device enabled.
    this.trackPublications.set(kind, publication);
    this.room.emit('localTrackPublished', publication, this);
  }
}
