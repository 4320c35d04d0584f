import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { joinCodeOfRoom } from '../../../core/meetings';
import {
  chatPermissionsOfRoom,
  type MeetingChat,
  type MeetingChatAdapter,
  useMeetingChat,
  useMeetingChatAdapter,
} from '../../meetingChat';
import type { RoomState } from './useRoomState';

interface OpenRoomChat {
  chat: MeetingChat;
  adapter: MeetingChatAdapter;
}

const Chat = createContext<OpenRoomChat | null>(null);

/**
 * Goes on while the panel is closed, which still tells how many messages wait. Only what shows them is
 * drawn again for a new one, and not the whole room.
 */
export function RoomChatProvider({ state, children }: { state: RoomState; children: ReactNode }) {
  const { props, panel, people, isGuest } = state;
  const { myIdentity } = props.session;
  const chat = useMeetingChat(
    props.meetingId,
    myIdentity,
    panel.shown === 'chat',
    {
      ...chatPermissionsOfRoom(props.session, people.miPapel),
      joinCode: joinCodeOfRoom(props.session.roomName),
    },
    { rol: people.miPapel, esInvitado: isGuest },
  );
  const adapter = useMeetingChatAdapter(chat, props.meetingId, myIdentity, people.miPapel);
  const value = useMemo(() => ({ chat, adapter }), [chat, adapter]);
  return <Chat value={value}>{children}</Chat>;
}

export function useRoomChat(): OpenRoomChat | null {
  return useContext(Chat);
}
