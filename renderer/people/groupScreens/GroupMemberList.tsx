import { ShieldPlus, UserMinus, UserPlus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { GroupMemberRow } from '../../../bridge';
import { AuthStore } from '../../core/session';
import { Badge, Card, IconButton } from '../../core/ui';
import { userHandle } from '../contact';
import { ArrowList } from './ArrowList';
import { describeLanguage, PersonLine } from './PersonLine';
import './GroupMemberList.css';

interface GroupMemberListProps {
  members: GroupMemberRow[];
  /** Whether the signed-in person may change something here. */
  isAdmin: boolean;
  onAdd: () => void;
  onPromote: (member: GroupMemberRow) => void;
  onRemove: (member: GroupMemberRow) => void;
}

export function GroupMemberList(props: GroupMemberListProps) {
  const { members, isAdmin, onAdd, onPromote, onRemove } = props;
  const { t } = useTranslation();
  const ownId = AuthStore((state) => state.user?.id);
  return (
    <Card heading={t('groupDetails.members')}>
      {isAdmin && (
        <button type="button" className="group-add-member" onClick={onAdd}>
          <span>
            <UserPlus size={18} />
          </span>
          {t('groupDetails.addMember')}
        </button>
      )}
      <ArrowList className="group-members" aria-label={t('groupDetails.members')}>
        {members.map((member) => (
          <GroupMemberItem
            key={member.user_id}
            member={member}
            isOwn={member.user_id === ownId}
            isChangeable={isAdmin && member.user_id !== ownId}
            onPromote={onPromote}
            onRemove={onRemove}
          />
        ))}
      </ArrowList>
    </Card>
  );
}

interface GroupMemberItemProps extends Pick<GroupMemberListProps, 'onPromote' | 'onRemove'> {
  member: GroupMemberRow;
  isOwn: boolean;
  isChangeable: boolean;
}

function GroupMemberItem(props: GroupMemberItemProps) {
  const { member, isOwn, isChangeable, onPromote, onRemove } = props;
  const { t } = useTranslation();
  const { username, user_id: userId, display_name: displayName } = member;
  const handle = userHandle({ username, userId, displayName });
  return (
    <li className="group-member">
      <PersonLine
        avatarUrl={member.avatar_url}
        name={displayName || username}
        below={describeLanguage(member.preferred_language)}
      >
        {handle}
        {isOwn && ` ${t('groupDetails.you')}`}
      </PersonLine>
      {member.role === 'admin' && <Badge variant="info">{t('groupDetails.admin')}</Badge>}
      {isChangeable && member.role !== 'admin' && (
        <IconButton
          label={t('groupDetails.promoteToAdmin')}
          aria-description={handle}
          onClick={() => onPromote(member)}
        >
          <ShieldPlus size={18} />
        </IconButton>
      )}
      {isChangeable && (
        <IconButton
          label={t('groupDetails.removeMember')}
          aria-description={handle}
          onClick={() => onRemove(member)}
        >
          <UserMinus size={18} />
        </IconButton>
      )}
    </li>
  );
}
