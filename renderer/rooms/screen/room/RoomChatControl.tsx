import { MessageSquare } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { RoomControl } from '../RoomControl';
import { useRoomChat } from './RoomChat';
import type { RoomState } from './useRoomState';
import './RoomChatControl.css';

/** Opens the chat, and tells how much was written there meanwhile. */
export function RoomChatControl({ panel }: Pick<RoomState, 'panel'>) {
  const { t } = useTranslation();
  const unread = useRoomChat()?.chat.unread ?? 0;
  return (
    <div className="room-chat-control">
      <RoomControl
        label={t('call.chat.hint')}
        {...(unread > 0 && { 'aria-label': t('call.chat.unread', { count: unread }) })}
        isPressed={panel.shown === 'chat'}
        onClick={() => panel.toggle('chat')}
      >
        <MessageSquare size={20} />
      </RoomControl>
      {unread > 0 && <span aria-hidden>{unread > 9 ? '9+' : unread}</span>}
    </div>
  );
}
