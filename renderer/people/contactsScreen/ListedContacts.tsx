import { UsersRound } from 'lucide-react';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { EmptyState, FailedState, Spinner } from '../../core/ui';
import { byName, type Contact, isCalled } from '../contact';
import { ContactsStore } from '../contactsStore';
import { ContactList } from './ContactList';
import type { CallContact } from './ContactRow';
import { useAdding } from './useAdding';
import { useBlocking } from './useBlocking';
import { isForService } from './usePeople';

export interface ListedContactsProps {
  search: string;
  isWaiting: boolean;
  onRetry: () => void;
  onOpen: (contact: Contact) => void;
  onCall: CallContact;
}

/** The contacts, or whoever was found; else why there is nobody. */
export function ListedContacts(props: ListedContactsProps) {
  const { search, isWaiting, onRetry, onOpen, onCall } = props;
  const { t } = useTranslation();
  const id = useId();
  const isSearching = isForService(search);
  const contacts = ContactsStore((state) => state.contacts);
  const found = ContactsStore((state) => state.searchResults);
  const own = contacts.filter((contact) => isCalled(contact, search));
  // Until the answer is there, the earlier one serves as far as it fits.
  const others = isWaiting ? found.filter((person) => isCalled(person, search)) : found;
  const people = isSearching ? byName(unite(others, own), search) : own;
  const { toggleBlock, question } = useBlocking();
  const add = useAdding();
  const hasFailed = ContactsStore((state) =>
    isSearching ? state.laBusquedaFallo : search === '' && Boolean(state.error),
  );
  if (isWaiting && !(isSearching && people.length > 0))
    return <Spinner className="contacts-spinner" size={24} />;
  return (
    <section aria-labelledby={id}>
      <h2 id={id} className="contacts-heading">
        {t(search ? 'contacts.searchResults' : 'contacts.allContacts')}
      </h2>
      {content()}
      {question}
    </section>
  );

  function content() {
    if (people.length > 0) {
      return (
        <ContactList
          people={people}
          isSearching={isSearching}
          onOpen={onOpen}
          onCall={onCall}
          onAdd={add}
          onToggleBlock={toggleBlock}
        />
      );
    }
    const icon = <UsersRound size={28} />;
    if (hasFailed) {
      return (
        <FailedState icon={icon} onRetry={onRetry}>
          {t(isSearching ? 'contacts.errors.searchFailed' : 'contacts.errors.loadFailed')}
        </FailedState>
      );
    }
    return (
      <EmptyState icon={icon}>
        {t(search ? 'contacts.noResults' : 'contacts.noContacts')}
      </EmptyState>
    );
  }
}

/** Each person once. Whoever is added meanwhile stays in their place. */
function unite(found: Contact[], own: Contact[]): Contact[] {
  const rest = new Map(own.map((contact) => [contact.odooId, contact]));
  const known = found.map((person) => {
    const contact = rest.get(person.odooId);
    rest.delete(person.odooId);
    return contact ?? person;
  });
  return [...known, ...rest.values()];
}
