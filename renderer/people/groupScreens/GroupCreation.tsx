import i18next from 'i18next';
import { Check, UsersRound } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { ChatRouteState } from '../../core/chatRouteState';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { SettingsPage } from '../../core/SettingsPage';
import {
  Button,
  FailedState,
  Input,
  Spinner,
  showAlert,
  TextArea,
  useIsShown,
} from '../../core/ui';
import { AvatarPicker } from '../avatarPicker';
import { type Contact, contactUserId } from '../contact';
import { refreshConversations } from '../groupEvents';
import { groupsService } from '../groupsService';
import { GroupsStore } from '../groupsStore';
import { ContactChoice, ContactOption } from './ContactChoice';
import { useContactsToChoose } from './useContactsToChoose';
import { useGroupMaking } from './useGroupMaking';
import './GroupCreation.css';

/** A name, a picture, and the people who are to be in it. */
export function GroupCreation() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isShown = useIsShown();
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const [picture, setPicture] = useState<File | null>(null);
  /** In the order in which they were chosen. */
  const [memberIds, setMemberIds] = useState<string[]>([]);
  const [search, setSearch] = useState('');
  const [isCreating, setIsCreating] = useState(false);
  const { contacts, hasFailed, retry } = useContactsToChoose();
  const makeGroup = useGroupMaking();

  const toggle = (id: string) =>
    setMemberIds((ids) => (ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id]));

  async function create() {
    setIsCreating(true);
    try {
      const { id, name: username } = await makeGroup({
        name: name.trim(),
        description: description.trim(),
        member_ids: memberIds,
      });
      if (picture) await addPicture(id, picture);
      showInLists();
      if (!isShown()) return;
      const state: ChatRouteState = { conversationId: id, username, userId: id, isGroup: true };
      // The way back leads to where the person was before.
      navigate(`/chat/${id}`, { state, replace: true });
    } catch (error) {
      logger.messaging.error('[GroupCreation] Error creando grupo:', error);
      showAlert(t('groups.create.errors.createFailed'));
    }
    setIsCreating(false);
  }

  function option(contact: Contact) {
    const id = contactUserId(contact) ?? '';
    const isChosen = memberIds.includes(id);
    return (
      <ContactOption
        contact={contact}
        aria-pressed={isChosen}
        mark={isChosen && <Check size={18} />}
        onClick={() => toggle(id)}
      />
    );
  }

  return (
    <SettingsPage
      title={t('groups.create.title')}
      isClosable
      action={
        <Button
          variant="primary"
          size="sm"
          disabled={!name.trim() || memberIds.length === 0}
          isLoading={isCreating}
          onClick={create}
        >
          {t(isCreating ? 'groups.create.creating' : 'groups.create.create')}
        </Button>
      }
    >
      <div className="group-creation-group">
        <AvatarPicker isGroup userId="new-group" size={70} onFileSelected={setPicture} />
        <div className="group-creation-fields">
          <Input
            autoFocus
            label={t('groups.create.groupName')}
            placeholder={t('groups.create.groupNamePlaceholder')}
            maxLength={50}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
          <TextArea
            label={t('groups.create.description')}
            placeholder={t('groups.create.descriptionPlaceholder')}
            maxLength={200}
            rows={2}
            value={description}
            onChange={(event) => setDescription(event.target.value)}
          />
        </div>
      </div>
      <section className="group-creation-members">
        <h2 aria-live="polite">
          {t('groups.create.membersSelected', { count: memberIds.length })}
        </h2>
        <ContactChoice
          contacts={contacts ?? []}
          search={search}
          onSearch={setSearch}
          searchLabel={t('groups.create.searchMembers')}
          emptyText={t('groups.create.noContactsYet')}
          notFoundText={t('groups.create.noContactsFound')}
          status={status()}
        >
          {option}
        </ContactChoice>
      </section>
    </SettingsPage>
  );

  function status() {
    if (hasFailed) {
      return (
        <FailedState icon={<UsersRound size={28} />} onRetry={retry}>
          {t('contacts.errors.loadFailed')}
        </FailedState>
      );
    }
    return contacts ? undefined : <Spinner size={24} className="group-creation-spinner" />;
  }
}

/** The group stays without a picture when the service refuses it. */
async function addPicture(groupId: string, picture: File): Promise<void> {
  const answer = await groupsService.uploadGroupAvatar(groupId, picture);
  if (answer.success) return;
  logger.messaging.warn('[GroupCreation] No se pudo subir el avatar:', answer.error);
  showErrorNotice(i18next.t('avatarPicker.errorUploading'));
}

/** Of groups that the person made themselves no event tells. */
function showInLists(): void {
  void GroupsStore.getState().loadGroups();
  void refreshConversations();
}
