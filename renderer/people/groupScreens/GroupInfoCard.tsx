import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GroupRow } from '../../../bridge';
import { Card } from '../../core/ui';
import { AvatarViewer } from '../AvatarViewer';
import { AvatarPicker } from '../avatarPicker';
import { avatarService } from '../avatarService';
import './GroupInfoCard.css';

interface GroupInfoCardProps {
  group: GroupRow;
  memberCount: number;
  isAdmin: boolean;
  onEdit: () => void;
  /** Answers whether the group has the picture now. */
  onPictureChange: (picture: File | null) => Promise<boolean>;
}

export function GroupInfoCard(props: GroupInfoCardProps) {
  const { group, memberCount, isAdmin, onEdit, onPictureChange } = props;
  const { t } = useTranslation();
  const description = group.description?.trim();
  const words = (
    <>
      <span className="group-info-name">
        <span dir="auto">{group.name}</span>
        {isAdmin && <Pencil size={14} />}
      </span>
      {(description || isAdmin) && (
        <span dir="auto" className="group-info-description">
          {description || t('groupDetails.addDescription')}
        </span>
      )}
    </>
  );
  return (
    <Card>
      <div className="group-info">
        {isAdmin ? (
          <ChangeablePicture group={group} onChange={onPictureChange} />
        ) : (
          <VisiblePicture group={group} />
        )}
        <div className="group-info-words">
          {isAdmin ? (
            <button type="button" title={t('groupDetails.editInfo')} onClick={onEdit}>
              {words}
            </button>
          ) : (
            words
          )}
          <span className="group-info-count">
            {t('groupDetails.memberCount', { count: memberCount })}
          </span>
        </div>
      </div>
    </Card>
  );
}

const PICTURE_SIZE = 80;

interface ChangeablePictureProps {
  group: GroupRow;
  onChange: GroupInfoCardProps['onPictureChange'];
}

function ChangeablePicture({ group, onChange }: ChangeablePictureProps) {
  const [refusals, setRefusals] = useState(0);
  const change = async (picture: File | null) => {
    if (!(await onChange(picture))) setRefusals((count) => count + 1);
  };
  return (
    <AvatarPicker
      // It shows a new picture at once; after a refusal it is to show the group's own again.
      key={refusals}
      isGroup
      avatarUrl={group.avatar_url}
      userId={group.id}
      size={PICTURE_SIZE}
      onFileSelected={change}
    />
  );
}

/** Opens larger, where there is a picture. */
function VisiblePicture({ group }: { group: GroupRow }) {
  const [isOpen, setIsOpen] = useState(false);
  const picture = (
    <AvatarPicker
      isGroup
      avatarUrl={group.avatar_url}
      userId={group.id}
      size={PICTURE_SIZE}
      editable={false}
    />
  );
  if (!avatarService.getAvatarUrl(group.avatar_url)) return picture;
  return (
    <>
      <button
        type="button"
        className="group-info-picture"
        aria-label={group.name}
        aria-haspopup="dialog"
        onClick={() => setIsOpen(true)}
      >
        {picture}
      </button>
      <AvatarViewer
        isGroup
        visible={isOpen}
        avatarUrl={group.avatar_url}
        displayName={group.name}
        onClose={() => setIsOpen(false)}
      />
    </>
  );
}
