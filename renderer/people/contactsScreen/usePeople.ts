import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { soughtName } from '../contact';
import { contactsService, MIN_QUERY_LENGTH } from '../contactsService';
import { ContactsStore, renewContacts } from '../contactsStore';

const SEARCH_DELAY_MS = 300;

/** A shorter text finds the own contacts. */
export function isForService(search: string): boolean {
  return soughtName(search).length >= MIN_QUERY_LENGTH;
}

/**
 * Reads the contacts anew on each visit, and looks for what is typed. The store's own mark of what is
 * under way is shared by both: the end of one of them says nothing about the other.
 */
export function usePeople(search: string): { isWaiting: boolean; reload: () => void } {
  const isSearching = isForService(search);
  const isBusy = ContactsStore((state) => state.isLoading);
  const hasFound = ContactsStore((state) => state.searchResults.length > 0);
  const [isReading, setIsReading] = useState(true);
  const [answeredSearch, setAnsweredSearch] = useState<string>();
  const latestSearch = useRef('');

  const read = () => {
    setIsReading(true);
    // Nobody tells of those whom the person added with another device.
    contactsService.invalidateCache();
    void ContactsStore.getState()
      .loadContacts()
      .then(() => setIsReading(false));
  };
  const look = async () => {
    const { searchUsers, clearSearch } = ContactsStore.getState();
    latestSearch.current = search;
    if (isSearching) await searchUsers(soughtName(search));
    else clearSearch();
    // The answer to an earlier text may come last, and says nothing about this one.
    if (latestSearch.current === search) setAnsweredSearch(search);
  };

  // Before the first drawing, which would show the people of the last visit for a moment.
  useLayoutEffect(read, []);
  // Whoever goes to the list once more, from the list itself, keeps it until the newer one is there.
  const { key: visit } = useLocation();
  const [firstVisit] = useState(visit);
  useEffect(() => {
    if (visit !== firstVisit) renewContacts();
    void ContactsStore.getState().loadFrequentContacts();
  }, [visit, firstVisit]);
  useEffect(() => ContactsStore.getState().setupSocketListeners(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each text is looked for once.
  useEffect(() => {
    const timer = setTimeout(look, SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search]);

  const isUnanswered = isSearching ? !hasFound && answeredSearch !== search : isReading;
  return { isWaiting: isBusy || isUnanswered, reload: isSearching ? look : read };
}
