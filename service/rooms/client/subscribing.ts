import type { Participant, PublishedTrack, Receiver } from '../room';
import type { Connection } from './connection';
import type { Section } from './sessionDescription';

/** A client shows a new picture only from its first whole one on, and asks for that late. */
const PICTURE_REQUESTS_MS = [150, 600];

interface Subscription {
  mid: string;
  receiver: Receiver;
}

interface Needs {
  connection(): Connection | undefined;
  /**
   * Only the client can open sections and make offers: this asks it for an offer, with so many new
   * sections.
   */
  requestOffer(lacking: { numAudios: number; numVideos: number }): void;
}

/** What one client receives. A wish waits until an offer brings a free section for it. */
export function createSubscribing({ connection, requestOffer }: Needs) {
  const waiting = new Map<PublishedTrack, Participant>();
  const subscriptions = new Map<PublishedTrack, Subscription>();
  let sections: Section[] = [];
  /** A client only notices that a track has ended if its section rests before the next one comes. */
  const resting = new Set<string>();
  let isRequested = false;

  function freeSections(kind: PublishedTrack['kind']): Section[] {
    const taken = new Set([...subscriptions.values()].map(({ mid }) => mid));
    return sections.filter(
      ({ mid, ...section }) =>
        section.kind === kind && section.use === 'receives' && !taken.has(mid) && !resting.has(mid),
    );
  }

  /** Wishes that come together are met by one offer. */
  function requestSoon(): void {
    if (isRequested) return;
    isRequested = true;
    setImmediate(() => {
      isRequested = false;
      const lacking = (kind: PublishedTrack['kind']) => {
        const wanted = [...waiting.keys()].filter((track) => track.kind === kind).length;
        return Math.max(0, wanted - freeSections(kind).length);
      };
      requestOffer({ numAudios: lacking('audio'), numVideos: lacking('video') });
    });
  }

  function remove(track: PublishedTrack): void {
    waiting.delete(track);
    const subscription = subscriptions.get(track);
    if (!subscription) return;
    subscriptions.delete(track);
    track.receivers.delete(subscription.receiver);
    connection()?.stopSending(subscription.mid);
    resting.add(subscription.mid);
    requestSoon();
  }

  return {
    add(track: PublishedTrack, owner: Participant): void {
      if (subscriptions.has(track) || waiting.has(track)) return;
      waiting.set(track, owner);
      requestSoon();
    },

    remove,

    /** The client is gone: nobody needs to send it anything. */
    end(): void {
      for (const [track, { receiver }] of subscriptions) track.receivers.delete(receiver);
    },

    /** Gives up what is no longer published. */
    keepOnly(published: Set<PublishedTrack>): void {
      for (const track of [...waiting.keys(), ...subscriptions.keys()]) {
        if (!published.has(track)) remove(track);
      }
    },

    /** Puts what is waiting on the free sections of an offer. */
    arrange(offered: Section[]): void {
      sections = offered;
      for (const [track, owner] of [...waiting]) {
        const mid = freeSections(track.kind)[0]?.mid;
        const receiver = mid && connection()?.startSending(mid, `${owner.sid}|${track.info.sid}`);
        if (!receiver) continue;
        waiting.delete(track);
        subscriptions.set(track, { mid, receiver });
        track.receivers.add(receiver);
        for (const ms of PICTURE_REQUESTS_MS) setTimeout(track.requestPicture, ms);
      }
      resting.clear();
      if (waiting.size > 0) requestSoon();
    },

    /** Which track comes on which section, by their ids. */
    describe(): Record<string, string> {
      const pairs = [...subscriptions].map(([track, { mid }]) => [mid, track.info.sid]);
      return Object.fromEntries(pairs);
    },

    requestPicture(mid: string): void {
      for (const [track, subscription] of subscriptions) {
        if (subscription.mid === mid) track.requestPicture();
      }
    },
  };
}
