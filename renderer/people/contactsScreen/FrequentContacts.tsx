import { type KeyboardEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Avatar, moveFocus } from '../../core/ui';
import { type Contact, contactName } from '../contact';
import './FrequentContacts.css';

interface FrequentContactsProps {
  contacts: Contact[];
  onOpen: (contact: Contact) => void;
}

/**
 * Those whom the user writes with most, one press away. When they come after the contacts they wait for the next
 * visit: they would move what somebody is about to press.
 */
export function FrequentContacts({ contacts, onOpen }: FrequentContactsProps) {
  const { t } = useTranslation();
  const id = useId();
  const [isInTime] = useState(contacts.length > 0);
  if (!isInTime) return null;
  const moveWithKeys = (event: KeyboardEvent<HTMLElement>) =>
    moveFocus(event, [...event.currentTarget.querySelectorAll('button')]);
  return (
    <section aria-labelledby={id}>
      <h2 id={id} className="contacts-heading">
        {t('contacts.frequent')}
      </h2>
      <ul className="frequent-contacts" onKeyDown={moveWithKeys}>
        {contacts.map((contact) => {
          const name = contactName(contact);
          return (
            <li key={contact.odooId}>
              <button
                type="button"
                className="frequent-contact"
                title={name}
                aria-description={contact.isOnline ? t('chat.online') : undefined}
                onClick={() => onOpen(contact)}
              >
                <Avatar
                  aria-hidden
                  size="lg"
                  src={contact.avatarUrl}
                  fallback={name}
                  isOnline={contact.isOnline}
                />
                <span dir="auto">{name}</span>
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
