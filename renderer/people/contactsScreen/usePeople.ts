import { useEffect, useLayoutEffect, useState } from 'react';
import { ContactsStore } from '../contactsStore';

const SEARCH_DELAY_MS = 300;

/**
 * Reads the contacts anew on each visit, and looks for what is typed. The store's own mark of what is
 * under way is shared by both: the end of one of them says nothing about the other.
 */
export function usePeople(search: string): { isWaiting: boolean; reload: () => void } {
  const isSearching = search.trim() !== '';
  const isBusy = ContactsStore((state) => state.isLoading);
  const hasFound = ContactsStore((state) => state.searchResults.length > 0);
  const [isReading, setIsReading] = useState(true);
  const [answeredSearch, setAnsweredSearch] = useState<string>();

  const read = () => {
    setIsReading(true);
    void ContactsStore.getState()
      .loadContacts()
      .then(() => setIsReading(false));
  };
  const look = async () => {
    const { searchUsers, clearSearch } = ContactsStore.getState();
    if (isSearching) await searchUsers(search);
    else clearSearch();
    setAnsweredSearch(search);
  };

  // Before the first drawing, which would show the people of the last visit for a moment.
  useLayoutEffect(read, []);
  useEffect(() => {
    const { loadFrequentContacts, setupSocketListeners } = ContactsStore.getState();
    void loadFrequentContacts();
    return setupSocketListeners();
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each text is looked for once.
  useEffect(() => {
    const timer = setTimeout(look, SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search]);

  const isUnanswered = isSearching ? !hasFound && answeredSearch !== search : isReading;
  return { isWaiting: isBusy || isUnanswered, reload: isSearching ? look : read };
}
