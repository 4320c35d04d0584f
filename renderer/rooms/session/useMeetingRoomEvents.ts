/*
 * Gathers what the messaging socket tells of one meeting into a single state object for the
 * screen. Each payload is parsed, compared with the meeting's id and then merged by a pure helper.
 * The helpers hand back the same map or list when nothing in it changes, so a consumer can compare
 * by reference.
 */
import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import {
  type MeetingTranslationStatus,
  parseLanguageDeclared,
  parseParticipantJoined,
  parseTranslationStatus,
} from '../../core/meetings';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';

/** What the service tells of the people in a room, by identity. */
export interface MeetingRoomEvents {
  participantNames: ReadonlyMap<string, string>;
  declaredLanguages: ReadonlyMap<string, string>;
  /** Their translator didn't start. */
  translationFailures: readonly string[];
  /** They speak what nobody here translates. */
  unsupportedLanguages: readonly string[];
}

const UNSUPPORTED = 'unsupported_language';

/**
 * Shared by every use of the hook as its start, which holds because updates copy the maps and
 * lists and never write into them.
 */
const NOTHING_TOLD: MeetingRoomEvents = {
  participantNames: new Map(),
  declaredLanguages: new Map(),
  translationFailures: [],
  unsupportedLanguages: [],
};

export function useMeetingRoomEvents(meetingId: string | undefined): MeetingRoomEvents {
  const [told, setTold] = useState(NOTHING_TOLD);

  useEffect(() => {
    // Without an id no listener is added, and an empty id counts as none.
    if (!meetingId) return;
    /** Many meetings share the line, and old services send what nobody can read. */
    const about =
      <Event extends { meetingId: string }>(
        parse: (payload: unknown) => Event | null,
        take: (event: Event) => void,
      ) =>
      (payload: unknown) => {
        const event = parse(payload);
        // A payload the parser refuses gives null, whose missing id can't equal the non-empty one
        // here.
        if (event?.meetingId === meetingId) take(event);
      };
    return addListeners<MessagingEvents>(messagingSocketService, {
      meeting_participant_joined: about(parseParticipantJoined, (person) =>
        setTold((before) => ({
          ...before,
          participantNames: withEntry(before.participantNames, person, person.displayName),
          declaredLanguages: withEntry(before.declaredLanguages, person, person.spokenLanguage),
        })),
      ),
      meeting_participant_left: about(parseParticipantJoined, ({ participantIdentity }) =>
        logger.call.log('[MeetingRoom] Ha salido:', participantIdentity),
      ),
      meeting_language_declared: about(parseLanguageDeclared, (person) =>
        setTold((before) => ({
          ...before,
          declaredLanguages: withEntry(before.declaredLanguages, person, person.language),
        })),
      ),
      meeting_translation_status: about(parseTranslationStatus, (status) => {
        // Logged outside the updater, which React may run twice.
        logStatus(status);
        setTold((before) => withTranslationStatus(before, status));
      }),
    });
  }, [meetingId]);

  return told;
}

/**
 * Keeps an identity in at most one of the two lists. After a failure for another reason, one with
 * 'unsupported_language' moves it from translationFailures to unsupportedLanguages; a status that
 * is ok takes it out of both.
 */
function withTranslationStatus(
  before: MeetingRoomEvents,
  status: MeetingTranslationStatus,
): MeetingRoomEvents {
  // Statuses that name nobody share this one entry.
  const { participantIdentity: identity = '(sin identidad)', ok, language } = status;
  const isUnsupported = status.reason === UNSUPPORTED;
  return {
    ...before,
    declaredLanguages: withEntry(
      before.declaredLanguages,
      { participantIdentity: identity },
      language,
    ),
    translationFailures: withMember(before.translationFailures, identity, !ok && !isUnsupported),
    unsupportedLanguages: withMember(before.unsupportedLanguages, identity, !ok && isUnsupported),
  };
}

function logStatus(status: MeetingTranslationStatus): void {
  const { participantIdentity: identity = '(sin identidad)', ok, language, reason } = status;
  if (ok) {
    const about = language ? `en '${language}'` : '(no dice el idioma)';
    logger.call.log(`🈯 [Sala] Traductor listo para ${identity} ${about}`);
  } else {
    const cause =
      reason === UNSUPPORTED
        ? `el idioma '${language ?? '?'}' no está disponible para traducir`
        : reason;
    logger.call.error(`🈯 [Sala] El traductor NO arrancó para ${identity}:`, cause);
  }
}

/** The same map while nothing changes: the room below draws no more than it must. */
function withEntry(
  map: ReadonlyMap<string, string>,
  { participantIdentity }: { participantIdentity: string },
  value: string | undefined,
): ReadonlyMap<string, string> {
  // A missing or empty value never erases a known one: a status without a language leaves the
  // declared language standing.
  if (!value || map.get(participantIdentity) === value) return map;
  return new Map(map).set(participantIdentity, value);
}

/**
 * Adds or removes only on a real change, so no identity stands twice: ['a'] with 'a' and true
 * stays the same list, with false it becomes [].
 */
function withMember(list: readonly string[], identity: string, isIn: boolean): readonly string[] {
  if (list.includes(identity) === isIn) return list;
  return isIn ? [...list, identity] : list.filter((one) => one !== identity);
}
