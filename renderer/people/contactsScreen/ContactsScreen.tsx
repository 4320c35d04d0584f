import { Search } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Input } from '../../core/ui';
import { ContactsStore } from '../contactsStore';
import { FrequentContacts } from './FrequentContacts';
import { ListedContacts, type ListedContactsProps } from './ListedContacts';
import { useChatOpening } from './useChatOpening';
import { usePeople } from './usePeople';
import './ContactsScreen.css';

export type ContactsScreenProps = Pick<ListedContactsProps, 'onCall'>;

/** The people whom the user deals with, and the way to find others. */
export function ContactsScreen({ onCall }: ContactsScreenProps) {
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const { isWaiting, reload } = usePeople(search);
  const frequentContacts = ContactsStore((state) => state.frequentContacts);
  const openChat = useChatOpening();

  const retry = () => {
    // The button that had the focus is gone while the people are being fetched.
    field.current?.focus();
    reload();
  };
  return (
    <div className="contacts">
      <h1>{t('contacts.title')}</h1>
      <Input
        ref={field}
        icon={<Search size={17} />}
        placeholder={t('contacts.searchPlaceholder')}
        aria-label={t('contacts.searchPlaceholder')}
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      {!isWaiting && search === '' && (
        <FrequentContacts contacts={frequentContacts} onOpen={openChat} />
      )}
      <ListedContacts
        search={search}
        isWaiting={isWaiting}
        onRetry={retry}
        onOpen={openChat}
        onCall={onCall}
      />
    </div>
  );
}
