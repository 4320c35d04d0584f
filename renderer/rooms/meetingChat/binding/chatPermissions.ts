import { useEffect, useMemo, useState } from 'react';
import {
  isAllowedByControl,
  type MeetingControl,
  type MeetingRole,
  type MeetingStanding,
  parseMeetingControl,
} from '../../../core/meetings';
import { asRecord } from '../../../core/net';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import { parsePermissionEvent } from '../../screen/people/roomEvents';
import type { RoomSession } from '../../session';

export interface ChatPermissions {
  canWrite: boolean;
  canAttach: boolean;
}

/** What was decided since the person came in. */
interface Decisions {
  meetingId: string | undefined;
  /** For everybody. */
  controls: { chat?: MeetingControl; files?: MeetingControl };
  /** For this person alone. */
  exception: { chat?: boolean; files?: boolean };
}

/** What somebody may do in a meeting's chat now; null for who came without being told. */
export function useChatPermissions(
  meetingId: string | undefined,
  myId: string,
  entry: ChatPermissions | null,
  who: MeetingStanding,
): ChatPermissions | null {
  const [decisions, setDecisions] = useState<Decisions>(() => undecided(meetingId));
  if (decisions.meetingId !== meetingId) setDecisions(undecided(meetingId));
  const isTold = entry !== null;

  useEffect(() => {
    if (!isTold || !meetingId) return;
    return addListeners(messagingSocketService, {
      meeting_participant_permissions(payload: unknown) {
        const event = parsePermissionEvent(payload);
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

  const { canWrite, canAttach } = entry ?? {};
  const { rol, esInvitado } = who;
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

/** As at the join, but where the person's role decides it and has changed since. */
export function chatPermissionsOfRoom(session: Entry, rol: MeetingRole): ChatPermissions {
  const { myRole, soyInvitado: esInvitado, chatControl, filesControl } = session;
  const isAllowed = (atEntry: boolean, controls: (MeetingControl | undefined)[]) => {
    const byRole = (role: MeetingRole) =>
      controls.every((control) => isAllowedByControl(control, { rol: role, esInvitado }));
    return byRole(rol) === byRole(myRole) ? atEntry : byRole(rol);
  };
  return {
    canWrite: isAllowed(session.canChat, [chatControl]),
    // Whoever can't write can't share files, either.
    canAttach: isAllowed(session.canAttachFiles, [chatControl, filesControl]),
  };
}

export function meetingChatPermissions(
  entry: ChatPermissions,
  { controls, exception }: Pick<Decisions, 'controls' | 'exception'>,
  who: MeetingStanding,
): ChatPermissions {
  const isAllowed = (what: 'chat' | 'files', atEntry: boolean) =>
    exception[what] ??
    (controls[what] === undefined ? atEntry : isAllowedByControl(controls[what], who));
  return {
    canWrite: isAllowed('chat', entry.canWrite),
    canAttach: isAllowed('files', entry.canAttach),
  };
}

function undecided(meetingId: string | undefined): Decisions {
  return { meetingId, controls: {}, exception: {} };
}
