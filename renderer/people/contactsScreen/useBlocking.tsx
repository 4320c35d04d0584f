import { type ReactNode, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '../AlertDialog';
import { ConfirmDialog } from '../ConfirmDialog';
import { type Contact, contactUserId } from '../contact';
import { ContactsStore } from '../contactsStore';
import { contactName } from './contactName';

/** Blocks after a question, and unblocks without one. `question` belongs somewhere on the screen. */
export function useBlocking() {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<Contact>();
  const [hasFailed, setHasFailed] = useState(false);

  const block = async (userId: string) => {
    setAsked(undefined);
    setHasFailed(!(await ContactsStore.getState().bloquear(userId)));
  };
  const toggleBlock = useCallback(async (contact: Contact) => {
    const { estaBloqueado, desbloquear } = ContactsStore.getState();
    const userId = contactUserId(contact);
    if (!userId) return;
    if (estaBloqueado(userId)) setHasFailed(!(await desbloquear(userId)));
    else setAsked(contact);
  }, []);
  const question: ReactNode = hasFailed ? (
    <AlertDialog onClose={() => setHasFailed(false)}>{t('bloqueos.failed')}</AlertDialog>
  ) : (
    <ConfirmDialog
      visible={asked !== undefined}
      type="error"
      title={t('chat.blockTitle', { name: asked && contactName(asked) })}
      message={t('chat.blockBody')}
      confirmText={t('chat.block')}
      onConfirm={() => asked && block(contactUserId(asked) ?? '')}
      onCancel={() => setAsked(undefined)}
    />
  );
  return { toggleBlock, question };
}
