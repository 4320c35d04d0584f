import { useState } from 'react';
import { useNavigate } from 'react-router';
import { AvatarViewer } from '../../people';
import { ConversationCalls } from '../ConversationCalls';
import { ChatHeader } from '../header';
import type { ShownConversation } from './useShownConversation';

interface ConversationBarProps {
  conversation: ShownConversation;
  canCall: boolean;
}

/** Above the messages: who they are with, and the calls to them. */
export function ConversationBar({ conversation, canCall }: ConversationBarProps) {
  const { isGroup, username, contact } = conversation;
  const navigate = useNavigate();
  const [isPictureShown, setIsPictureShown] = useState(false);

  return (
    <div className="chat-screen-bar">
      <ChatHeader
        {...conversation}
        onBack={() => navigate(-1)}
        onAvatarPress={() => setIsPictureShown(true)}
      >
        {canCall && <ConversationCalls {...conversation} />}
      </ChatHeader>
      <AvatarViewer
        visible={isPictureShown && !isGroup}
        avatarUrl={contact?.avatarUrl}
        displayName={contact?.displayName || contact?.username || username}
        onClose={() => setIsPictureShown(false)}
      />
    </div>
  );
}
