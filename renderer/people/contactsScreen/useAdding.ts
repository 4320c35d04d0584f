import i18next from 'i18next';
import { useCallback, useRef } from 'react';
import { showErrorNotice } from '../../core/notices';
import { type Contact, contactUserId } from '../contact';
import { ContactsStore } from '../contactsStore';

/** Makes somebody a contact. Pressing twice asks the service once. */
export function useAdding(): (contact: Contact) => Promise<void> {
  const underWay = useRef(new Set<string>());
  return useCallback(async (contact) => {
    const userId = contactUserId(contact);
    if (!userId || underWay.current.has(userId)) return;
    underWay.current.add(userId);
    const isAdded = await ContactsStore.getState().addContact(userId);
    underWay.current.delete(userId);
    if (!isAdded) showErrorNotice(i18next.t('main.contactAddFailed'));
  }, []);
}
