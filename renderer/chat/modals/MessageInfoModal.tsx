import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { messagesService } from '../../conversations';
import { Avatar } from '../../core/ui';
import { ContactsStore, useGroupPeople } from '../../people';
import { parseReadBy } from '../items';
import type { MessageInfoModalProps } from '../types';
import { ChatModal } from './ChatModal';
import './MessageInfoModal.css';

/** When a message was sent, and who has it. */
export function MessageInfoModal({ visible, message, onClose }: MessageInfoModalProps) {
  const { t } = useTranslation();
  if (!visible || !message) return null;
  return (
    <ChatModal title={t('chat.messageInfo.title')} onClose={onClose}>
      <dl className="message-info">
        <Line name={t('chat.messageInfo.sent')}>
          {messagesService.formatMessageTimeDetailed(message.sent_at)}
        </Line>
        {message.delivered === 1 && (
          <Line name={t('chat.messageInfo.delivered')}>{t('common.yes')}</Line>
        )}
        {!message.group_id && message.read === 1 && (
          <Line name={t('chat.messageInfo.read')}>{t('common.yes')}</Line>
        )}
      </dl>
      {message.group_id && <Readers groupId={message.group_id} readBy={message.read_by} />}
    </ChatModal>
  );
}

function Line({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div>
      <dt>{name}:</dt>
      <dd>{children}</dd>
    </div>
  );
}

function Readers({ groupId, readBy }: { groupId: string; readBy: MessageRow['read_by'] }) {
  const { t } = useTranslation();
  const contacts = ContactsStore((state) => state.contacts);
  const ids = parseReadBy(readBy);
  const people = useGroupPeople(groupId, ids);
  return (
    <section className="message-readers">
      <h3>
        {t('chat.messageInfo.readBy')} ({ids.length})
      </h3>
      {ids.length === 0 && <p>{t('chat.messageInfo.noReadReceipts')}</p>}
      <ul>
        {ids.map((readerId) => {
          const contact = contacts.find(({ userId, odooId, id }) =>
            [userId, odooId, id].includes(readerId),
          );
          const person = people.get(readerId);
          const name =
            contact?.displayName ||
            contact?.username ||
            person?.display_name ||
            person?.username ||
            t('common.unknownUser');
          const picture = contact?.avatarUrl ?? person?.avatar_url ?? undefined;
          return (
            <li key={readerId}>
              <Avatar aria-hidden src={picture} fallback={name} />
              <span dir="auto">{name}</span>
              <Check size={16} />
            </li>
          );
        })}
      </ul>
    </section>
  );
}
