import i18next from 'i18next';
import { type ReactNode, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ConfirmDialog, showAlert } from '../../core/ui';
import { type Contact, contactName, contactUserId } from '../contact';
import { ContactsStore } from '../contactsStore';

/** Blocks after a question, and unblocks without one. `question` belongs somewhere on the screen. */
export function useBlocking() {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<Contact>();

  const block = async (userId: string) => {
    setAsked(undefined);
    if (!(await ContactsStore.getState().bloquear(userId))) showFailure();
  };
  const toggleBlock = useCallback(async (contact: Contact) => {
    const { estaBloqueado, desbloquear } = ContactsStore.getState();
    const userId = contactUserId(contact);
    if (!userId) return;
    if (!estaBloqueado(userId)) setAsked(contact);
    else if (!(await desbloquear(userId))) showFailure();
  }, []);
  const question: ReactNode = (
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

function showFailure(): void {
  showAlert(i18next.t('bloqueos.failed'));
}
