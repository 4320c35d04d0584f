import { Info } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate, useParams } from 'react-router';
import type { GroupRow } from '../../../bridge';
import { SettingsPage } from '../../core/SettingsPage';
import { Button, Spinner } from '../../core/ui';
import { AddGroupMemberModal } from './AddGroupMemberModal';
import { EditGroupInfoModal } from './EditGroupInfoModal';
import { GroupDangerZone } from './GroupDangerZone';
import { GroupInfoCard } from './GroupInfoCard';
import { GroupMemberList } from './GroupMemberList';
import { GroupNoticeSettings } from './GroupNoticeSettings';
import { GroupQuestion, type Question } from './GroupQuestion';
import { useGroupActions } from './useGroupActions';
import { useGroupDetails } from './useGroupDetails';
import { useMembersWithCache } from './useMembersWithCache';
import './GroupDetails.css';

/** Who belongs to a group, and everything that can be done with it. */
export function GroupDetails() {
  const { groupId = '' } = useParams();
  return <OpenGroup key={groupId} groupId={groupId} />;
}

function OpenGroup({ groupId }: { groupId: string }) {
  const { group, isLoading, ...details } = useGroupDetails(groupId);
  // Who leaves a group, or deletes it, is out of it before they are led away.
  const [groupBeingLeft, setGroupBeingLeft] = useState<GroupRow | null>(null);
  const shown = group ?? groupBeingLeft;
  if (isLoading) return <GroupDetailsLoading />;
  if (!shown) return <NotGroupMember />;
  return <MemberView group={shown} onLeaving={setGroupBeingLeft} {...details} />;
}

type MemberViewProps = Omit<ReturnType<typeof useGroupDetails>, 'group' | 'isLoading'> & {
  group: GroupRow;
  onLeaving: (group: GroupRow | null) => void;
};

function MemberView({ group, members, isAdmin, reload, onLeaving }: MemberViewProps) {
  const { t } = useTranslation();
  const actions = useGroupActions(group, reload, onLeaving);
  const membersWithCache = useMembersWithCache(group.id, members);
  const [open, setOpen] = useState<'add' | 'edit'>();
  const [question, setQuestion] = useState<Question>();
  const [contactSearch, setContactSearch] = useState('');
  // Something else may have been opened by the time that a change is done.
  const close = (done: typeof open) => setOpen((now) => (now === done ? undefined : now));

  return (
    <SettingsPage title={t('groupDetails.title')}>
      <GroupInfoCard
        group={group}
        memberCount={membersWithCache.length}
        isAdmin={isAdmin}
        onEdit={() => setOpen('edit')}
        onPictureChange={actions.handleAvatarUpdated}
      />
      <GroupMemberList
        members={membersWithCache}
        isAdmin={isAdmin}
        onAdd={() => setOpen('add')}
        onPromote={(member) => setQuestion({ about: 'promote', member })}
        onRemove={(member) => setQuestion({ about: 'remove', member })}
      />
      {isAdmin && <GroupNoticeSettings group={group} />}
      <GroupDangerZone
        isAdmin={isAdmin}
        onLeave={() => setQuestion({ about: 'leave' })}
        onDelete={() => setQuestion({ about: 'delete' })}
      />
      {open === 'add' && (
        <AddGroupMemberModal
          members={members}
          search={contactSearch}
          onSearch={setContactSearch}
          onAdd={async (userId, username) => {
            if (!(await actions.handleAddMember(userId, username))) return;
            setContactSearch('');
            close('add');
          }}
          onClose={() => close('add')}
        />
      )}
      {open === 'edit' && (
        <EditGroupInfoModal
          group={group}
          onSave={actions.handleUpdateGroupInfo}
          onClose={() => close('edit')}
        />
      )}
      {question && (
        <GroupQuestion
          question={question}
          actions={actions}
          onClose={() => setQuestion((now) => (now === question ? undefined : now))}
        />
      )}
    </SettingsPage>
  );
}

function GroupDetailsLoading() {
  const { t } = useTranslation();
  return (
    <div className="group-details-state" role="status">
      <Spinner size={24} label="" />
      <p>{t('groupDetails.loadingDetails')}</p>
    </div>
  );
}

function NotGroupMember() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <SettingsPage title={t('groupDetails.title')}>
      <div className="group-details-state" role="status">
        <Info size={28} />
        <h2>{t('groupDetails.notMember')}</h2>
        <p>{t('groupDetails.notMemberDescription')}</p>
        <Button variant="primary" onClick={() => navigate('/')}>
          {t('groupDetails.backToConversations')}
        </Button>
      </div>
    </SettingsPage>
  );
}
