import { useTranslation } from 'react-i18next';
import type { GroupMemberRow } from '../../../bridge';
import { ConfirmDialog, type ConfirmDialogProps } from '../../core/ui';
import { visibleUsername } from '../contact';
import type { useGroupActions } from './useGroupActions';

export type Question =
  { about: 'leave' | 'delete' } | { about: 'remove' | 'promote'; member: GroupMemberRow };

interface GroupQuestionProps {
  question: Question;
  actions: ReturnType<typeof useGroupActions>;
  onClose: () => void;
}

/** Asks, does it, and stays until it is done or has failed. */
export function GroupQuestion({ question, actions, onClose }: GroupQuestionProps) {
  const { t } = useTranslation();

  function describe(): Pick<ConfirmDialogProps, 'title' | 'message' | 'confirmText' | 'type'> & {
    act: () => Promise<boolean>;
  } {
    switch (question.about) {
      case 'leave':
        return {
          type: 'error',
          title: t('groupDetails.leaveGroup'),
          message: t('groupDetails.leaveGroupConfirm'),
          confirmText: t('groupDetails.leaveGroup'),
          act: actions.handleLeaveGroup,
        };
      case 'delete':
        return {
          type: 'error',
          title: t('groupDetails.deleteGroup'),
          message: t('groupDetails.deleteGroupConfirm'),
          confirmText: t('common.delete'),
          act: actions.handleDeleteGroup,
        };
      case 'remove':
        return {
          type: 'error',
          title: t('groupDetails.removeMember'),
          message: t('groupDetails.removeMemberConfirm', { username: nameOf(question.member) }),
          confirmText: t('common.delete'),
          act: () => actions.handleRemoveMember(question.member),
        };
      case 'promote':
        return {
          type: 'info',
          title: t('groupDetails.promoteToAdmin'),
          message: t('groupDetails.promoteToAdminConfirm', { username: nameOf(question.member) }),
          confirmText: t('groupDetails.promoteToAdmin'),
          act: () => actions.handlePromoteToAdmin(question.member),
        };
    }
  }

  const { act, ...texts } = describe();
  return (
    <ConfirmDialog visible {...texts} onConfirm={() => act().then(onClose)} onCancel={onClose} />
  );
}

/** Not everybody has chosen a user name. */
function nameOf({ username, user_id: userId, display_name: displayName }: GroupMemberRow): string {
  return visibleUsername(username, userId) ?? displayName ?? username;
}
