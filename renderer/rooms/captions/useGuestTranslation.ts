/*
 * Follows the notices that a translation service sends through a room's data channel, and keeps
 * from them the list of translated guests, the speakers whose language must be asked for, and
 * short-lived messages. Notices enter through the room listener and change one shared state
 * object; answers go out through the meetings service and change the same state when they return.
 * Two refs beside it remember who was dismissed and how recent the last list is. All of this is
 * emptied while translation is off.
 */
import type { Room } from 'livekit-client';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { nonEmptyText, readName } from '../../core/net';
import { MeetingsService } from '../../store';
import { isTrustedServiceSender } from '../conventions';
import { createDeferredTimers } from '../session/deferredTimers';
import { heedData, listenToRoom } from '../session/mediaRoom';
import {
  parseGuestList,
  parseServiceNotice,
  type ServiceNotice,
  type TranslatedGuest,
} from './guestNotices';

export interface GuestTranslation {
  /** The guests who have spoken, and whose language nobody knows. */
  askAbout: readonly UnknownSpeaker[];
  guests: readonly TranslatedGuest[];
  turnedOff: GuestChange | null;
  cameBack: GuestChange | null;
  /** The last answer came to nothing: that guest has turned translation off. */
  refused: boolean;
  /** Whether the service took the answer. */
  answerFor(guestId: string, language: string, displayName?: string): Promise<boolean>;
  /** Asks no more about this guest. */
  dismiss(guestId: string): void;
}

export interface UnknownSpeaker {
  id: string;
  name: string;
}

interface GuestChange {
  name: string;
  language: string;
}

type Notices = Pick<GuestTranslation, 'askAbout' | 'guests' | 'turnedOff' | 'cameBack' | 'refused'>;

export const GUEST_NOTICE_MS = 8000;

const NO_NOTICES: Notices = {
  askAbout: [],
  guests: [],
  turnedOff: null,
  cameBack: null,
  refused: false,
};

const TRANSLATION_IS_OFF = ['TRANSLATION_OFF', 'translation_closed'];

/** Which guests of a meeting are translated, and the question in which language one of them speaks. */
export function useGuestTranslation(
  room: Room | null,
  meetingId: string | null | undefined,
  isTranslationActive: boolean,
): GuestTranslation {
  const [notices, setNotices] = useState(NO_NOTICES);
  const [timers] = useState(createDeferredTimers);
  // Outlives the question itself: the service may send the same notice again, and the guest must
  // then stay unasked until translation goes off. A ref is enough, as no view shows it.
  const dismissed = useRef(new Set<string>());
  const lastListTime = useRef<unknown>(undefined);

  // Sets one of the passing notices and, after GUEST_NOTICE_MS, puts only that field back to its
  // empty value, so that the lists and the other notices stay as they are by then.
  const showForAWhile = useCallback(
    <Name extends 'turnedOff' | 'cameBack' | 'refused'>(name: Name, value: Notices[Name]) => {
      setNotices((now) => ({ ...now, [name]: value }));
      timers.aplazar(
        () => setNotices((now) => ({ ...now, [name]: NO_NOTICES[name] })),
        GUEST_NOTICE_MS,
      );
    },
    [timers],
  );

  const askNoMoreAbout = useCallback((guestId: string) => {
    setNotices((now) => ({ ...now, askAbout: now.askAbout.filter(({ id }) => id !== guestId) }));
  }, []);

  useEffect(() => {
    if (isTranslationActive) return;
    setNotices(NO_NOTICES);
    dismissed.current.clear();
    // Without this, the first list after translation comes back would be compared with one from
    // the time before.
    lastListTime.current = undefined;
  }, [isTranslationActive]);

  useEffect(() => {
    if (!room || !isTranslationActive) return;
    logger.call.log('[Invitados] Escuchando quién se traduce y quién no');

    const heed = (notice: ServiceNotice) => {
      const id = nonEmptyText(notice.source_user) ?? '';
      const name = readName(notice.display_name) ?? '';
      const language = nonEmptyText(notice.language) ?? '';
      switch (notice.type) {
        case 'untranslated_speaker':
          if (dismissed.current.has(id)) return;
          // Handing back the same object for a guest already asked about avoids both a second
          // question and a needless render.
          return setNotices((now) =>
            now.askAbout.some((guest) => guest.id === id)
              ? now
              : { ...now, askAbout: [...now.askAbout, { id, name }] },
          );
        case 'guest_state':
          // Lists may arrive out of order, and each replaces the whole one before. After a list
          // from 10:00:07, one from 10:00:05 is dropped, while one with the same time is taken.
          // The first is always taken, since there is no earlier time to compare it with.
          if (isOlder(notice.timestamp, lastListTime.current)) {
            return logger.call.log('[Invitados] Una lista más vieja que la puesta: se ignora');
          }
          lastListTime.current = notice.timestamp;
          return setNotices((now) => ({ ...now, guests: parseGuestList(notice.guests) }));
        case 'guest_demoted':
          // Once translation is off for this guest, the answer would be refused, so the question
          // goes too.
          askNoMoreAbout(id);
          return showForAWhile('turnedOff', { name, language });
        case 'guest_promoted':
          return showForAWhile('cameBack', { name, language });
      }
    };

    const stopListening = listenToRoom(room, {
      participantDisconnected: ({ identity }) => askNoMoreAbout(identity),
      dataReceived: heedData((payload, sender) => {
        const notice = parseServiceNotice(payload);
        // Looked at after the packet: the refusal of every word that people say would fill the log.
        if (notice && isTrustedServiceSender(sender)) heed(notice);
      }),
    });
    return () => {
      stopListening();
      timers.cancelarTodo();
    };
  }, [room, isTranslationActive, showForAWhile, askNoMoreAbout, timers]);

  // Resolves to false without a request when there is no meeting. The question is removed only
  // after the service has accepted the answer, so that after a failure the person can try again.
  const answerFor = async (guestId: string, language: string, displayName?: string) => {
    if (!meetingId) return false;
    const { success, error = '' } = await MeetingsService.getInstance().setGuestLanguage(
      meetingId,
      guestId,
      language,
      displayName,
    );
    if (success) {
      askNoMoreAbout(guestId);
      return true;
    }
    logger.call.warn('[Invitados] El servidor no aceptó la respuesta:', error);
    // Only these errors raise the passing notice; any other is told by the returned false and the
    // log.
    if (TRANSLATION_IS_OFF.includes(error)) showForAWhile('refused', true);
    return false;
  };

  const dismiss = (guestId: string) => {
    dismissed.current.add(guestId);
    askNoMoreAbout(guestId);
  };

  const { guests } = notices;
  // Sorted out here and not in the state: a guest who is on the list needs no question, but if a
  // later list leaves them out, an unanswered question shows again.
  const askAbout = notices.askAbout.filter((speaker) =>
    guests.every(({ id }) => id !== speaker.id),
  );
  return { ...notices, askAbout, answerFor, dismiss };
}

/** Times that can't be read leave the newer arrival in force. */
function isOlder(timestamp: unknown, than: unknown): boolean {
  return Date.parse(String(timestamp)) < Date.parse(String(than));
}
