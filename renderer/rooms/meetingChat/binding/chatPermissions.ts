import { useEffect, useMemo, useState } from 'react';
import {
  followRole,
  isAllowedByControl,
  type MeetingControl,
  type MeetingJoin,
  type MeetingRole,
  type MeetingStanding,
  parseMeetingControl,
} from '../../../core/meetings';
import { asRecord } from '../../../core/net';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import { MeetingsService } from '../../../store';
import {
  parsePermissionEvent,
  type RoomSession,
  useLatest,
  useOnSocketConnect,
} from '../../session';

export interface ChatPermissions {
  canWrite: boolean;
  canAttach: boolean;
}

/** For one person, whatever holds for everybody. */
interface Exception {
  chat?: boolean;
  files?: boolean;
}

export interface EntryPermissions extends ChatPermissions {
  /** What had been decided for the person alone before they came in. */
  exception?: Exception;
  /** With it the service says again what the person may do. */
  joinCode?: string;
}

/** What was decided since the person came in. */
interface Decisions {
  meetingId: string | undefined;
  /** For everybody. */
  controls: { chat?: MeetingControl; files?: MeetingControl };
  exception: Exception;
}

/** What somebody may do in a meeting's chat now; null for who came without being told. */
export function useChatPermissions(
  meetingId: string | undefined,
  myId: string,
  entry: EntryPermissions | null,
  who: MeetingStanding,
): ChatPermissions | null {
  const [decisions, setDecisions] = useState<Decisions>(() => atEntry(meetingId, entry));
  if (decisions.meetingId !== meetingId) setDecisions(atEntry(meetingId, entry));
  const isTold = entry !== null;

  useEffect(() => {
    if (!isTold || !meetingId) return;
    return addListeners(messagingSocketService, {
      meeting_participant_permissions(payload: unknown) {
        const event = parsePermissionEvent(payload, meetingId);
        if (event?.identidad !== myId) return;
        const { chat, files } = event;
        setDecisions((before) => ({ ...before, exception: { chat, files } }));
      },
      meeting_updated(payload: unknown) {
        const { meeting_id, chat_control, files_control } = asRecord(payload);
        if (meeting_id !== meetingId) return;
        setDecisions((before) => ({
          ...before,
          controls: {
            chat: parseMeetingControl(chat_control) ?? before.controls.chat,
            files: parseMeetingControl(files_control) ?? before.controls.files,
          },
        }));
      },
    });
  }, [isTold, meetingId, myId]);

  const { canWrite, canAttach, joinCode } = entry ?? {};
  const { rol, esInvitado } = who;
  const latest = useLatest(decisions);
  useOnSocketConnect(meetingId, async () => {
    // Guests are never told.
    if (!joinCode || esInvitado) return;
    const before = latest.current;
    // Without languages it is only a trial, which changes nothing in the room.
    const { data: join } = await MeetingsService.getInstance().joinMeeting({ joinCode });
    // What was told meanwhile is newer.
    if (join) setDecisions((now) => (now === before ? { ...now, ...decisionsOf(join) } : now));
  });

  return useMemo(
    () =>
      canWrite === undefined || canAttach === undefined
        ? null
        : meetingChatPermissions({ canWrite, canAttach }, decisions, { rol, esInvitado }),
    [canWrite, canAttach, decisions, rol, esInvitado],
  );
}

type Entry = Pick<
  RoomSession,
  'myRole' | 'soyInvitado' | 'canChat' | 'canAttachFiles' | 'chatControl' | 'filesControl'
>;

/** What a person may do in the room's chat who has this role by now. */
export function chatPermissionsOfRoom(session: Entry, rol: MeetingRole): EntryPermissions {
  const { myRole, soyInvitado: esInvitado, chatControl, filesControl } = session;
  const isAllowed = (atEntry: boolean, controls: (MeetingControl | undefined)[]) =>
    followRole(atEntry, [myRole, rol], (role) =>
      controls.every((control) => isAllowedByControl(control, { rol: role, esInvitado })),
    );
  const { chat, files } = exceptionOf(session, { rol: myRole, esInvitado });
  return {
    canWrite: isAllowed(session.canChat, [chatControl]),
    canAttach: isAllowed(session.canAttachFiles, [chatControl, filesControl]),
    // Without the rule nobody knows what is an exception to it.
    exception: { chat: chatControl && chat, files: filesControl && files },
  };
}

function meetingChatPermissions(
  entry: ChatPermissions,
  { controls, exception }: Pick<Decisions, 'controls' | 'exception'>,
  who: MeetingStanding,
): ChatPermissions {
  const isAllowed = (what: 'chat' | 'files', atEntry: boolean) =>
    exception[what] ??
    (controls[what] === undefined ? atEntry : isAllowedByControl(controls[what], who));
  const canWrite = isAllowed('chat', entry.canWrite);
  return {
    canWrite,
    // Whoever can't write can't share files, either.
    canAttach: canWrite && isAllowed('files', entry.canAttach),
  };
}

function decisionsOf(join: MeetingJoin): Omit<Decisions, 'meetingId'> {
  return {
    controls: { chat: join.chatControl, files: join.filesControl },
    exception: exceptionOf(join, { rol: join.role, esInvitado: false }),
  };
}

type Told = Pick<RoomSession, 'canChat' | 'canAttachFiles' | 'chatControl' | 'filesControl'>;

/** The service tells only what comes of it, so what the rule for all doesn't explain is an exception. */
function exceptionOf(told: Told, who: MeetingStanding): Exception {
  const { chatControl, filesControl, canChat, canAttachFiles } = told;
  const exceptionTo = (control: MeetingControl | undefined, can: boolean) =>
    control && isAllowedByControl(control, who) === can ? undefined : can;
  return {
    chat: exceptionTo(chatControl, canChat),
    // Whoever can't write can't share files, whatever was decided about those.
    files: canChat ? exceptionTo(filesControl, canAttachFiles) : undefined,
  };
}

function atEntry(meetingId: string | undefined, entry: EntryPermissions | null): Decisions {
  return { meetingId, controls: {}, exception: entry?.exception ?? {} };
}
