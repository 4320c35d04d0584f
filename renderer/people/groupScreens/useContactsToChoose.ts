import { useCallback, useEffect, useMemo, useState } from 'react';
import { logger } from '../../core/log';
import type { Contact } from '../contact';
import { contactsService } from '../contactsService';
import { ContactsStore } from '../contactsStore';
import { applyOnlineOverlay } from '../onlineOverlay';

/** The contacts as they are when the screen opens; undefined until they are there. */
export function useContactsToChoose() {
  const [contacts, setContacts] = useState<Contact[]>();
  const [hasFailed, setHasFailed] = useState(false);
  const overlay = ContactsStore((state) => state.presenciaEnLinea);

  const load = useCallback(async () => {
    setHasFailed(false);
    try {
      const found = await contactsService.getContacts();
      logger.messaging.log(`[GroupCreation] ${found.length} contactos cargados`);
      setContacts(found);
    } catch (error) {
      logger.messaging.error('[GroupCreation] Error cargando contactos:', error);
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void load(), [load]);

  const marked = useMemo(
    () => contacts && applyOnlineOverlay(contacts, overlay),
    [contacts, overlay],
  );
  return { contacts: marked, hasFailed, retry: load };
}
