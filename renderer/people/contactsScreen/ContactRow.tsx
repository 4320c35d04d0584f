import { Ban, MessageSquare, Phone, UserPlus, Video } from 'lucide-react';
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getLanguageByCode } from '../../core/constants';
import { Avatar, classNames, IconButton } from '../../core/ui';
import { type Contact, contactName, visibleUsername } from '../contact';
import './ContactRow.css';

/** Settles once the call has its window, or has failed. */
export type CallContact = (contact: Contact, kind: 'audio' | 'video') => Promise<void>;

export interface ContactRowProps {
  contact: Contact;
  /** Among the people that a search found. */
  isSearching: boolean;
  isBlocked: boolean;
  /** Its buttons can be reached with Tab; of a list that is true for one row only. */
  isTabStop: boolean;
  onOpen: (contact: Contact) => void;
  onCall: CallContact;
  /** Absent for who is a contact already. */
  onAdd?: (contact: Contact) => void;
  onToggleBlock: (contact: Contact) => void;
}

/** One person: a press opens the chat, and the buttons do everything else. */
export function ContactRow(props: ContactRowProps) {
  const { contact, isSearching, isBlocked, isTabStop, onOpen, onCall, onAdd, onToggleBlock } =
    props;
  const { t } = useTranslation();
  const row = useRef<HTMLButtonElement>(null);
  const name = contactName(contact);
  const username = visibleUsername(contact.username, contact.odooId);
  const language = contact.preferredLanguage;
  const tabIndex = isTabStop ? 0 : -1;
  const forAction = { tabIndex, 'aria-description': name };
  const forRevealed = { ...forAction, 'data-revealed': true };
  // Of somebody whom the service found it is not known.
  const isOnline = contact.isContact === undefined ? contact.isOnline : undefined;
  const [calling, setCalling] = useState<'audio' | 'video' | null>(null);
  const call = async (kind: 'audio' | 'video') => {
    setCalling(kind);
    await onCall(contact, kind);
    setCalling(null);
  };
  const callActions = [
    { kind: 'audio', label: t('contacts.actions.call'), Icon: Phone },
    { kind: 'video', label: t('contacts.actions.videoCall'), Icon: Video },
  ] as const;
  return (
    <div className="contact-row" data-reveals>
      <button
        ref={row}
        type="button"
        className="contact-open"
        tabIndex={tabIndex}
        aria-description={isOnline ? t('chat.online') : undefined}
        onClick={() => onOpen(contact)}
      >
        <Avatar aria-hidden src={contact.avatarUrl} fallback={name} isOnline={isOnline} />
        <span className="contact-words">
          <span dir="auto" className="contact-name">
            {name}
          </span>
          {username && <span className="contact-handle">@{username}</span>}
          {language && (
            <span lang={language} className="contact-language">
              {getLanguageByCode(language).name}
            </span>
          )}
        </span>
      </button>
      <div className="contact-actions">
        <IconButton
          label={t('contacts.actions.message')}
          {...forRevealed}
          onClick={() => onOpen(contact)}
        >
          <MessageSquare size={17} />
        </IconButton>
        {callActions.map(({ kind, label, Icon }) => (
          <IconButton
            key={kind}
            label={label}
            {...forRevealed}
            isLoading={calling === kind}
            onClick={() => call(kind)}
          >
            <Icon size={17} />
          </IconButton>
        ))}
        {!isSearching && (
          <IconButton
            label={t(isBlocked ? 'chat.unblock' : 'chat.block')}
            className={classNames(isBlocked && 'contact-blocked')}
            {...forRevealed}
            onClick={() => onToggleBlock(contact)}
          >
            <Ban size={17} />
          </IconButton>
        )}
        {onAdd && <AddButton row={row} {...forAction} onClick={() => onAdd(contact)} />}
        {/* Else the others would move under the pointer as soon as the person is added. */}
        {isSearching && !onAdd && <span className="contact-added" />}
      </div>
    </div>
  );
}

interface AddButtonProps {
  row: RefObject<HTMLElement | null>;
  tabIndex: number;
  'aria-description': string;
  onClick: () => void;
}

/** Goes as soon as the person is a contact; the focus stays in the row. */
function AddButton({ row, ...rest }: AddButtonProps) {
  const { t } = useTranslation();
  const button = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    const element = button.current;
    return () => {
      if (document.activeElement === element) row.current?.focus();
    };
  }, [row]);
  return (
    <IconButton ref={button} className="contact-add" label={t('contacts.addContact')} {...rest}>
      <UserPlus size={17} />
    </IconButton>
  );
}
