import { useEffect, useRef, useState } from 'react';
import { atIntervals } from '../../../core/helpers';
import { logger } from '../../../core/log';
import {
  type MeetingParticipantRecord,
  type MeetingRole,
  type MeetingsResult,
  parseLanguageDeclared,
  parseMeetingRef,
  parseParticipantJoined,
  parseTranslationStatus,
} from '../../../core/meetings';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import { MeetingsService } from '../../../store';
import {
  parsePermissionEvent,
  parseRoleEvent,
  type RoomSession,
  useLatest,
  useOnSocketConnect,
} from '../../session';

interface MeetingPeople {
  personas: readonly MeetingParticipantRecord[];
  miPapel: MeetingRole;
  /** By identity: who is missing may write. */
  chatAbiertoA: Readonly<Record<string, boolean>>;
  abrirleElChat(identity: string, allowed: boolean): void;
  cambiarleElPapel(identity: string, role: MeetingRole): void;
}

interface PeopleState extends Pick<MeetingPeople, 'personas' | 'miPapel' | 'chatAbiertoA'> {
  meetingId: string | undefined;
}

interface ToldLanguage {
  meetingId: string;
  participantIdentity?: string;
  language?: string;
}

/** As long as people come and go, everybody else in a large meeting would ask each time. */
const READ_AGAIN_MS = 5000;

type PeopleOfSession = Pick<RoomSession, 'people' | 'myRole' | 'myIdentity' | 'soyInvitado'>;

/** Who is in a meeting, with which role and rights. Changes show once the service tells of them. */
export function useMeetingPeople(
  meetingId: string | undefined,
  session: PeopleOfSession,
): MeetingPeople {
  const { myIdentity, soyInvitado } = session;
  const [state, setState] = useState(() => begin(meetingId, session));
  if (state.meetingId !== meetingId) setState(begin(meetingId, session));
  const latestMeeting = useLatest(meetingId);
  const reads = useRef(0);
  const isReading = useRef(false);

  const read = async (id: string) => {
    if (soyInvitado) return;
    reads.current += 1;
    const number = reads.current;
    isReading.current = true;
    const {
      success,
      data = [],
      error,
    } = await MeetingsService.getInstance().getActiveParticipants(id);
    if (number !== reads.current) return;
    isReading.current = false;
    if (latestMeeting.current !== id) return;
    const me = data.find(({ participantIdentity }) => participantIdentity === myIdentity);
    if (success) {
      setState((before) => ({
        ...before,
        personas: data,
        miPapel: me?.role ?? before.miPapel,
        chatAbiertoA: openChats(data, before.chatAbiertoA),
      }));
    } else logger.general.warn('[Reuniones] No se pudo releer quién está:', error);
  };
  const latestRead = useLatest(read);
  useOnSocketConnect(meetingId, read);

  useEffect(() => {
    if (!meetingId) return;
    const reading = atIntervals(READ_AGAIN_MS, () => void latestRead.current(meetingId));
    const readAgain = (payload: unknown) => {
      if (parseMeetingRef(payload)?.meetingId === meetingId) reading.call();
    };
    const learnLanguage = (told: ToldLanguage | null) => {
      const { participantIdentity: identity, language: spokenLanguage } = told ?? {};
      if (told?.meetingId !== meetingId || !spokenLanguage) return;
      // A list that is on its way may be from before.
      if (isReading.current) void latestRead.current(meetingId);
      setState((before) => ({
        ...before,
        personas: before.personas.map((person) =>
          person.participantIdentity === identity ? { ...person, spokenLanguage } : person,
        ),
      }));
    };
    const stopListening = addListeners(messagingSocketService, {
      meeting_participant_joined(payload: unknown) {
        const person = parseParticipantJoined(payload);
        learnLanguage(person && { ...person, language: person.spokenLanguage });
        readAgain(payload);
      },
      meeting_language_declared: (payload: unknown) =>
        learnLanguage(parseLanguageDeclared(payload)),
      meeting_translation_status: (payload: unknown) =>
        learnLanguage(parseTranslationStatus(payload)),
      meeting_participant_left: readAgain,
      meeting_participant_role(payload: unknown) {
        const event = parseRoleEvent(payload, meetingId);
        if (!event) return;
        const { identidad, papel } = event;
        // A list that is on its way may be from before.
        if (isReading.current) void latestRead.current(meetingId);
        setState((before) => ({
          ...before,
          miPapel: identidad === myIdentity ? papel : before.miPapel,
          personas: before.personas.map((person) =>
            person.participantIdentity === identidad ? { ...person, role: papel } : person,
          ),
        }));
      },
      meeting_participant_permissions(payload: unknown) {
        const event = parsePermissionEvent(payload, meetingId);
        if (!event) return;
        const { identidad, chat } = event;
        if (isReading.current) void latestRead.current(meetingId);
        setState((before) => {
          const { [identidad]: _, ...others } = before.chatAbiertoA;
          return {
            ...before,
            chatAbiertoA: chat === undefined ? others : { ...others, [identidad]: chat },
          };
        });
      },
    });
    return () => {
      reading.cancel();
      stopListening();
    };
  }, [meetingId, myIdentity, latestRead]);

  const ask = async (
    what: string,
    request: (meetings: MeetingsService, id: string) => Promise<MeetingsResult>,
  ) => {
    if (!meetingId) return;
    const { success, error } = await request(MeetingsService.getInstance(), meetingId);
    if (!success) logger.general.warn(`[Reuniones] No se pudo cambiar ${what}:`, error);
  };
  const { personas, miPapel, chatAbiertoA } = state;
  return {
    personas,
    miPapel,
    chatAbiertoA,
    abrirleElChat: (identity, chat) =>
      void ask('el permiso', (meetings, id) =>
        meetings.setParticipantPermissions(id, identity, { chat }),
      ),
    cambiarleElPapel: (identity, role) =>
      void ask('el papel', (meetings, id) => meetings.setParticipantRole(id, identity, role)),
  };
}

function begin(meetingId: string | undefined, session: PeopleOfSession): PeopleState {
  const { people, myRole } = session;
  return { meetingId, personas: people, miPapel: myRole, chatAbiertoA: openChats(people) };
}

/** Whom the service's list is silent about keeps what its notices told. */
function openChats(
  people: readonly MeetingParticipantRecord[],
  told: Readonly<Record<string, boolean>> = {},
): Record<string, boolean> {
  return Object.fromEntries(
    people.flatMap(({ participantIdentity, key, chat }) => {
      const identity = participantIdentity || key;
      const isOpen = chat ?? told[identity];
      return isOpen === undefined ? [] : [[identity, isOpen]];
    }),
  );
}
