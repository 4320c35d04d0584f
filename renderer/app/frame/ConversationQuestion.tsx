import i18next from 'i18next';
import { useTranslation } from 'react-i18next';
import { clearMeetingConversation, useMessagesStore } from '../../conversations';
import { showErrorNotice } from '../../core/notices';
import { currentAccountId } from '../../core/session';
import { ConfirmDialog, showAlert } from '../../core/ui';
import { deleteSharedFiles } from '../../meetings';
import { ContactsStore } from '../../people';
import { conversationName, type ListedConversation } from './listedConversations';

export interface Question {
  about: 'clear' | 'block' | 'delete';
  conversation: ListedConversation;
}

interface ConversationQuestionProps {
  question: Question;
  onClose: () => void;
}

/** Asks before something is done that is hard to undo, and does it. */
export function ConversationQuestion({ question, onClose }: ConversationQuestionProps) {
  const { t } = useTranslation();
  const { about, conversation } = question;
  const name = conversationName(conversation);

  const { title, text, action } = {
    clear: {
      title: t('conversationListItem.clearChat'),
      text: t('conversationListItem.clearChatConfirm', { username: name }),
      action: t('conversationListItem.clearChat'),
    },
    block: {
      title: t('chat.blockTitle', { name }),
      text: t('chat.blockBody'),
      action: t('chat.block'),
    },
    delete: {
      title: t('conversationListItem.deleteConversation'),
      text: t('conversationListItem.deleteConversationConfirm', { username: name }),
      action: t('common.delete'),
    },
  }[about];
  const confirm = async () => {
    onClose();
    if (about === 'clear') await clearConversation(conversation);
    else if (about === 'delete') await deleteConversation(conversation);
    else if (!(await ContactsStore.getState().bloquear(conversation.user_id))) {
      showAlert(t('bloqueos.failed'));
    }
  };

  return (
    <ConfirmDialog
      visible
      type="error"
      title={title}
      message={text}
      confirmText={action}
      onConfirm={confirm}
      onCancel={onClose}
    />
  );
}

async function clearConversation({ id }: ListedConversation): Promise<void> {
  const isDone = await useMessagesStore.getState().clearConversation(id);
  if (!isDone) showErrorNotice(i18next.t('conversations.clearError'));
}

async function deleteConversation(conversation: ListedConversation): Promise<void> {
  const { id, is_meeting: isMeeting, meeting_id: meetingId } = conversation;
  const store = useMessagesStore.getState();
  // The chat of a meeting belongs to all who take part; here its messages are only hidden.
  const isHidden = isMeeting && meetingId;
  const isDone = isHidden
    ? clearMeetingConversation(currentAccountId() ?? '', meetingId)
    : await store.deleteConversation(id);
  if (!isDone) showErrorNotice(i18next.t('conversations.deleteError'));
  else if (isHidden) {
    void deleteSharedFiles(meetingId);
    await store.reloadGroupsAndMeetings();
  }
}
