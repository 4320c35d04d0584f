import { useMemo } from 'react';
import type { Typer } from '../../../chat';
import type { MeetingStanding } from '../../../core/meetings';
import type { HistoryRefusal, MeetingChatHandle, MeetingChatMessage } from '../service';
import { type ChatPermissions, type EntryPermissions, useChatPermissions } from './chatPermissions';
import { useMeetingTypers, useMeetingTypingSignals } from './meetingTyping';
import { useOpenChat } from './useOpenChat';
import { useSeenMessages } from './useSeenMessages';

export interface MeetingChat
  extends Pick<MeetingChatHandle, 'send' | 'attach' | 'edit' | 'remove'> {
  /** Oldest first. */
  messages: MeetingChatMessage[];
  /** Why the chat could not be opened. */
  unavailable: HistoryRefusal | null;
  /** Null where nobody has said what the person may do. */
  permissions: ChatPermissions | null;
  /** Of others, since the person last looked. */
  unread: number;
  /** Of the others who are writing now. */
  typing: Typer[];
  hayMasAntiguos: boolean;
  /** Also while the chat opens. */
  trayendoAntiguos: boolean;
  /** Files are on their way. */
  isUploading: boolean;
  cargarMasAntiguos(): void;
  alEscribir(): void;
}

const SOMEBODY: MeetingStanding = { esInvitado: false };

/** The chat of a meeting with all that somebody in it needs around the messages. */
export function useMeetingChat(
  meetingId: string | undefined,
  myId: string,
  panelOpen: boolean,
  entryPermissions: EntryPermissions | null = null,
  who: MeetingStanding = SOMEBODY,
): MeetingChat {
  const { state, actions } = useOpenChat(meetingId);
  const permissions = useChatPermissions(meetingId, myId, entryPermissions, who);
  const unread = useSeenMessages(meetingId, myId, state.messages, panelOpen);
  const typing = useMeetingTypers(meetingId, myId);
  const { typed, end } = useMeetingTypingSignals(meetingId);

  const acts = useMemo(
    () => ({
      ...actions,
      alEscribir: typed,
      send(...text: Parameters<MeetingChat['send']>) {
        end();
        return actions.send(...text);
      },
    }),
    [actions, typed, end],
  );
  return useMemo(
    () => ({ ...state, ...acts, permissions, unread, typing }),
    [state, acts, permissions, unread, typing],
  );
}
