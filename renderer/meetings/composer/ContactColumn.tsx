/*
 * Lists the contacts that match a search text, with a checkbox that invites or drops the person.
 * The choice itself lives in the composer's form: the column gets the ticked and the locked ids as
 * sets and reports a toggle by user id, and keeps just the search text itself. The contacts come
 * straight from ContactsStore, which the composer asks to load.
 */
import { Search } from 'lucide-react';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Avatar, classNames, Input } from '../../core/ui';
import { type Contact, ContactsStore, contactUserId, isCalled } from '../../people';

interface ContactColumnProps {
  userIds: ReadonlySet<string>;
  /** Those who are invited already, and stay so. */
  lockedIds: ReadonlySet<string>;
  onToggle(userId: string): void;
}

/**
 * Worth a memo because the composer renders again with every typed letter: a new title keeps the
 * same sets and the same callback, so this list isn't drawn again.
 */
export const ContactColumn = memo(({ userIds, lockedIds, onToggle }: ContactColumnProps) => {
  const { t } = useTranslation();
  const contacts = ContactsStore((state) => state.contacts);
  const [query, setQuery] = useState('');
  const listed = contacts.filter((contact) => isCalled(contact, query));
  // Counts ids, not rows: somebody invited who isn't among the contacts, or whom the search hides,
  // counts as well.
  const count = userIds.size;
  return (
    <section className="composer-contacts">
      <h2>
        {t('meetings.composer.invite')}
        {count > 0 && ` (${count})`}
      </h2>
      <Input
        icon={<Search size={16} />}
        placeholder={t('common.search')}
        aria-label={t('meetings.composer.searchContacts')}
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      {listed.length === 0 && <p>{t('meetings.composer.noContacts')}</p>}
      <ul>
        {listed.map((contact) => {
          const id = contactUserId(contact) ?? '';
          return (
            <li key={contact.id}>
              <ContactChoice
                contact={contact}
                isTicked={userIds.has(id)}
                isLocked={lockedIds.has(id)}
                onToggle={() => onToggle(id)}
              />
            </li>
          );
        })}
      </ul>
    </section>
  );
});

interface ContactChoiceProps {
  contact: Contact;
  isTicked: boolean;
  isLocked: boolean;
  onToggle(): void;
}

function ContactChoice({ contact, isTicked, isLocked, onToggle }: ContactChoiceProps) {
  const { t } = useTranslation();
  // An empty display name falls through to the username, too, hence no ??.
  const name = contact.displayName || contact.username;
  return (
    <label
      className={classNames('checkbox', 'composer-contact')}
      title={isLocked ? t('meetings.composer.cannotUninvite') : undefined}
    >
      <Avatar src={contact.avatarUrl} fallback={name} size="sm" aria-hidden="true" />
      <span dir="auto">{name}</span>
      <input type="checkbox" checked={isTicked} disabled={isLocked} onChange={onToggle} />
    </label>
  );
}
