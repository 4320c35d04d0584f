import { Search, UsersRound, X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { EmptyState, IconButton, Input } from '../../core/ui';
import { type Contact, contactUserId, isCalled, userHandle } from '../contact';
import { ArrowList } from './ArrowList';
import { describeLanguage, PersonLine } from './PersonLine';
import './ContactChoice.css';

interface ContactChoiceProps {
  contacts: Contact[];
  search: string;
  onSearch: (text: string) => void;
  searchLabel: string;
  /** Where there is nobody to choose from. */
  emptyText: string;
  /** Where nobody fits the search. */
  notFoundText: string;
  /** Stands in the list's place. */
  status?: ReactNode;
  /** A `ContactOption`. */
  children: (contact: Contact) => ReactNode;
}

/** People to choose from, and the way to find one of them. */
export function ContactChoice(props: ContactChoiceProps) {
  const { contacts, search, onSearch, searchLabel, status, children } = props;
  const { t } = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  const found = search.trim() ? contacts.filter((one) => isCalled(one, search)) : contacts;

  const clear = () => {
    onSearch('');
    field.current?.focus();
  };
  const list =
    found.length > 0 ? (
      <ArrowList className="contact-options" aria-label={searchLabel}>
        {found.map((contact) => (
          <li key={contactUserId(contact)}>{children(contact)}</li>
        ))}
      </ArrowList>
    ) : (
      <EmptyState icon={<UsersRound size={28} />}>
        {search ? props.notFoundText : props.emptyText}
      </EmptyState>
    );
  return (
    <div className="contact-choice">
      <div className="contact-choice-search">
        <Input
          ref={field}
          icon={<Search size={16} />}
          placeholder={searchLabel}
          aria-label={searchLabel}
          value={search}
          onChange={(event) => onSearch(event.target.value)}
        />
        {search && (
          <IconButton label={t('common.remove')} onClick={clear}>
            <X size={16} />
          </IconButton>
        )}
      </div>
      {status ?? list}
    </div>
  );
}

interface ContactOptionProps extends ComponentProps<'button'> {
  contact: Contact;
  /** The language stands below the name, instead of before it. */
  isNameFirst?: boolean;
  /** At the end of the row. */
  mark: ReactNode;
}

export function ContactOption({ contact, isNameFirst, mark, ...rest }: ContactOptionProps) {
  const { t } = useTranslation();
  const { avatarUrl, username, displayName, isOnline } = contact;
  const handle = userHandle({ username, displayName, userId: contactUserId(contact) });
  const details = [
    describeLanguage(contact.preferredLanguage),
    // Who has no user name goes by this one already.
    displayName !== handle && displayName,
  ];
  const [beside, below] = isNameFirst ? details.reverse() : details;
  return (
    <button
      type="button"
      className="contact-option"
      aria-description={isOnline ? t('chat.online') : undefined}
      {...rest}
    >
      <PersonLine
        avatarUrl={avatarUrl}
        name={displayName || username}
        isOnline={isOnline}
        beside={beside}
        below={below}
      >
        {handle}
      </PersonLine>
      {mark}
    </button>
  );
}
