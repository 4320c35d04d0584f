import { Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { GroupMemberRow } from '../../../bridge';
import { Button, Dialog } from '../../core/ui';
import { contactUserId } from '../contact';
import { ContactsStore } from '../contactsStore';
import { ContactChoice, ContactOption } from './ContactChoice';
import './AddGroupMemberModal.css';

interface AddGroupMemberModalProps {
  members: GroupMemberRow[];
  search: string;
  onSearch: (text: string) => void;
  onAdd: (userId: string, username: string) => void;
  onClose: () => void;
}

/** The contacts that are not in the group yet; a press adds one. */
export function AddGroupMemberModal(props: AddGroupMemberModalProps) {
  const { members, search, onSearch, onAdd, onClose } = props;
  const { t } = useTranslation();
  const contacts = ContactsStore((state) => state.contacts);
  const memberIds = new Set(members.map(({ user_id }) => user_id));
  const others = contacts.filter((contact) => !memberIds.has(contactUserId(contact) ?? ''));
  return (
    <Dialog
      title={t('groupDetails.addMembers')}
      className="add-member"
      onClose={onClose}
      actions={
        <Button variant="outline" onClick={onClose}>
          {t('common.close')}
        </Button>
      }
    >
      <ContactChoice
        contacts={others}
        search={search}
        onSearch={onSearch}
        searchLabel={t('groupDetails.searchContacts')}
        emptyText={t('groupDetails.allMembersAdded')}
        notFoundText={t('groupDetails.noContacts')}
      >
        {(contact) => (
          <ContactOption
            contact={contact}
            isNameFirst
            mark={<Plus size={18} />}
            onClick={() => onAdd(contactUserId(contact) ?? '', contact.username)}
          />
        )}
      </ContactChoice>
    </Dialog>
  );
}
