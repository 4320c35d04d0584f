import { Check, Search, UsersRound } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GroupRow } from '../../../bridge';
import { useMessagesStore } from '../../conversations';
import { getLanguageByCode } from '../../core/constants';
import { foldForSearch } from '../../core/helpers';
import { logger } from '../../core/log';
import { resolveAvatarUrl } from '../../core/net';
import { Avatar, Button, EmptyState, FailedState, Input, Spinner } from '../../core/ui';
import {
  type Contact,
  ContactsStore,
  contactsService,
  groupsService,
  isConversationOnline,
  soughtName,
  userHandle,
} from '../../people';
import type { ForwardModalProps } from '../types';
import { ChatModal, ChoiceList } from './ChatModal';
import './ForwardModal.css';

/** Lets people choose to whom messages are sent on. Each opening begins anew. */
export function ForwardModal({ visible, ...choice }: ForwardModalProps) {
  return visible && <Choice {...choice} />;
}

function Choice({ messageCount, onClose, onForward }: Omit<ForwardModalProps, 'visible'>) {
  const { t } = useTranslation();
  const { recipients, hasFailed, load } = useRecipients();
  const [search, setSearch] = useState('');
  /** In the order in which they were chosen. */
  const [selected, setSelected] = useState<readonly string[]>([]);
  const count = selected.length;
  const found = recipients?.filter(({ names }) => names.some((name) => fits(name, search)));

  const toggle = (id: string) =>
    setSelected((ids) => (ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id]));
  const forward = () => {
    onClose();
    onForward([...selected]);
  };

  return (
    <ChatModal
      title={t('chat.forwardTo.title', { count: messageCount })}
      onClose={onClose}
      action={
        <Button variant="primary" disabled={count === 0} onClick={forward}>
          {t('chat.forwardTo.sendTo', { count })}
        </Button>
      }
    >
      <Input
        icon={<Search size={16} />}
        placeholder={t('chat.forwardTo.search')}
        aria-label={t('chat.forwardTo.search')}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      {count > 0 && (
        <output className="forward-count">{t('chat.forwardTo.selected', { count })}</output>
      )}
      {hasFailed && (
        <FailedState icon={<UsersRound size={28} />} onRetry={load}>
          {t('chat.forwardTo.loadFailed')}
        </FailedState>
      )}
      {!found && !hasFailed && <Spinner className="forward-spinner" size={24} />}
      {found?.length === 0 && (
        <EmptyState icon={<UsersRound size={28} />}>
          {t(search.trim() ? 'chat.forwardTo.noResults' : 'chat.forwardTo.noContacts')}
        </EmptyState>
      )}
      <ChoiceList>
        {found?.map((recipient) => (
          <li key={recipient.id}>
            <RecipientRow
              recipient={recipient}
              isSelected={selected.includes(recipient.id)}
              onClick={() => toggle(recipient.id)}
            />
          </li>
        ))}
      </ChoiceList>
    </ChatModal>
  );
}

interface Recipient {
  id: string;
  /** By which it can be found. */
  names: (string | undefined)[];
  contact?: Contact;
  group?: GroupRow;
}

interface RecipientRowProps {
  recipient: Recipient;
  isSelected: boolean;
  onClick(): void;
}

function RecipientRow({ recipient, isSelected, onClick }: RecipientRowProps) {
  const { id, contact, group } = recipient;
  const { t } = useTranslation();
  const overlay = ContactsStore((state) => state.presenciaEnLinea);
  const name = group?.name ?? contact?.displayName ?? contact?.username;
  return (
    <button
      type="button"
      className="chat-modal-choice forward-recipient"
      aria-pressed={isSelected}
      onClick={onClick}
    >
      <Avatar
        aria-hidden
        size="sm"
        src={group ? group.avatar_url : contact?.avatarUrl}
        fallback={name}
        isOnline={contact && (contact.isOnline || isConversationOnline({ user_id: id }, overlay))}
      />
      {group && <UsersRound size={14} />}
      <span className="forward-words" dir="auto">
        {group ? group.name : userHandle({ ...contact, userId: id })}
        <span>
          {' • '}
          <bdi>
            {group
              ? t('groupDetails.group')
              : getLanguageByCode(contact?.preferredLanguage || 'en').name}
          </bdi>
        </span>
      </span>
      {isSelected && <Check size={18} />}
    </button>
  );
}

/** The contacts and then the groups; undefined until they are there. */
function useRecipients() {
  const [recipients, setRecipients] = useState<Recipient[]>();
  const [hasFailed, setHasFailed] = useState(false);

  const load = useCallback(async () => {
    logger.messaging.log('[ForwardModal] Iniciando carga de contactos y grupos...');
    setHasFailed(false);
    try {
      const [contacts, groups] = await Promise.all([
        contactsService.getContacts().catch((error) => {
          const known = knownPeople();
          if (known.length === 0) throw error;
          return known;
        }),
        groupsService.getUserGroupsFromDB(),
      ]);
      const wasLeft = await Promise.all(groups.map(({ id }) => groupsService.wasLeft(id)));
      const open = groups.filter((_group, place) => !wasLeft[place]);
      setRecipients([
        ...contacts.map((contact) => ({
          id: contact.userId || contact.id,
          names: [contact.username, contact.displayName],
          contact,
        })),
        ...open.map((group) => ({ id: group.id, names: [group.name], group })),
      ]);
    } catch (error) {
      logger.messaging.error('❌ [ForwardModal] Error cargando destinatarios:', error);
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void load(), [load]);

  return { recipients, hasFailed, load };
}

/** For who has no connection: the contacts of this window, or at least the people of its chats. */
function knownPeople(): Contact[] {
  const { contacts } = ContactsStore.getState();
  if (contacts.length > 0) return contacts;
  const { conversations } = useMessagesStore.getState();
  return conversations
    .filter(({ is_group, is_meeting }) => !is_group && !is_meeting)
    .map(({ user_id: id, username, display_name, avatar_url, preferred_language }) => ({
      id,
      odooId: id,
      username,
      displayName: display_name ?? undefined,
      avatarUrl: resolveAvatarUrl(avatar_url),
      preferredLanguage: preferred_language ?? undefined,
      isOnline: false,
    }));
}

function fits(name: string | undefined, search: string): boolean {
  return foldForSearch(name).includes(foldForSearch(soughtName(search)));
}
