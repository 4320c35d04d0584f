import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { messagesService } from '../../conversations';
import { Avatar, Spinner } from '../../core/ui';
import { ContactsStore, useGroupPeople } from '../../people';
import { chatItemStatus, parseReadBy } from '../items';
import type { MessageInfoModalProps } from '../types';
import { ChatModal } from './ChatModal';
import './MessageInfoModal.css';

/** When a message was sent, and who has it. */
export function MessageInfoModal({ visible, message, onClose }: MessageInfoModalProps) {
  const { t } = useTranslation();
  if (!visible || !message) return null;
  const status = chatItemStatus(message);
  if (status === 'failed' || status === 'sending') {
    return (
      <ChatModal title={t('chat.messageInfo.title')} onClose={onClose}>
        <p>{t(status === 'failed' ? 'chat.errors.sendFailed' : 'chat.messageInfo.sending')}</p>
      </ChatModal>
    );
  }
  return (
    <ChatModal title={t('chat.messageInfo.title')} onClose={onClose}>
      <dl className="message-info">
        <MessageInfoLine name={t('chat.messageInfo.sent')}>
          {messagesService.formatMessageTimeDetailed(message.sent_at)}
        </MessageInfoLine>
        {message.delivered === 1 && (
          <MessageInfoLine name={t('chat.messageInfo.delivered')}>
            {t('common.yes')}
          </MessageInfoLine>
        )}
        {!message.group_id && message.read === 1 && (
          <MessageInfoLine name={t('chat.messageInfo.read')}>{t('common.yes')}</MessageInfoLine>
        )}
      </dl>
      {message.group_id && <GroupReaders groupId={message.group_id} readBy={message.read_by} />}
    </ChatModal>
  );
}

export function MessageInfoLine({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}:</dt>
      <dd>{children}</dd>
    </div>
  );
}

function GroupReaders({ groupId, readBy }: { groupId: string; readBy: MessageRow['read_by'] }) {
  const { t } = useTranslation();
  const contacts = ContactsStore((state) => state.contacts);
  const ids = parseReadBy(readBy);
  const people = useGroupPeople(groupId, ids);
  const readers = ids.map((readerId) => {
    const contact = contacts.find(({ userId, odooId, id }) =>
      [userId, odooId, id].includes(readerId),
    );
    const person = people.get(readerId);
    return {
      id: readerId,
      name:
        contact?.displayName ||
        contact?.username ||
        person?.display_name ||
        person?.username ||
        t('common.unknownUser'),
      picture: contact?.avatarUrl ?? person?.avatar_url ?? undefined,
    };
  });
  return <MessageReaders readers={readers} />;
}

interface MessageReader {
  id: string;
  name: string;
  picture?: string;
  /** When they read it, where that is known. */
  time?: ReactNode;
}

/** Who has read a message; undefined while that is being asked. */
export function MessageReaders({ readers }: { readers: MessageReader[] | undefined }) {
  const { t } = useTranslation();
  return (
    <section className="message-readers">
      <h3>
        {t('chat.messageInfo.readBy')} ({readers?.length ?? 0})
      </h3>
      {!readers && <Spinner size={16} />}
      {readers?.length === 0 && <p>{t('chat.messageInfo.noReadReceipts')}</p>}
      <ul>
        {readers?.map(({ id, name, picture, time }) => (
          <li key={id}>
            <Avatar aria-hidden src={picture} fallback={name} />
            <span dir="auto">{name}</span>
            {time}
            <Check size={16} />
          </li>
        ))}
      </ul>
    </section>
  );
}
