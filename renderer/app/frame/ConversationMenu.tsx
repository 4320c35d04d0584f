import { Ban, Eraser, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Menu, type MenuEntry, showAlert } from '../../core/ui';
import { ContactsStore, isBlockableConversation, isBlocked } from '../../people';
import { ConversationQuestion, type Question } from './ConversationQuestion';
import type { ListedConversation } from './listedConversations';

export interface OpenMenu {
  conversation: ListedConversation;
  /** The button that opened it. */
  anchor: Element;
}

/** What can be done with a conversation, and the questions that come before. */
export function ConversationMenu(props: { menu: OpenMenu | null; onClose: () => void }) {
  const { menu, onClose } = props;
  const { t } = useTranslation();
  const blocked = ContactsStore((state) => state.bloqueados);
  const [question, setQuestion] = useState<Question | null>(null);

  const entriesFor = (conversation: ListedConversation): MenuEntry[] => {
    const ask = (about: Question['about']) => () => setQuestion({ about, conversation });
    const userId = conversation.user_id;
    const unblock = async () => {
      if (!(await ContactsStore.getState().desbloquear(userId))) showAlert(t('bloqueos.failed'));
    };
    const block: MenuEntry = isBlocked(blocked, userId)
      ? { label: t('chat.unblock'), icon: <Ban size={16} />, onSelect: unblock }
      : { label: t('chat.block'), icon: <Ban size={16} />, onSelect: ask('block') };
    const clear: MenuEntry = {
      label: t('conversationListItem.clearChat'),
      icon: <Eraser size={16} />,
      onSelect: ask('clear'),
    };
    return [
      // The messages of a meeting lie at the service alone.
      ...(conversation.is_meeting ? [] : [clear]),
      ...(isBlockableConversation(conversation) ? [block] : []),
      {
        label: t('conversationListItem.deleteConversation'),
        icon: <Trash2 size={16} />,
        destructive: true,
        onSelect: ask('delete'),
      },
    ];
  };

  return (
    <>
      {menu && (
        <Menu
          label={t('common.options')}
          anchor={menu.anchor}
          entries={entriesFor(menu.conversation)}
          onClose={onClose}
        />
      )}
      {question && <ConversationQuestion question={question} onClose={() => setQuestion(null)} />}
    </>
  );
}
