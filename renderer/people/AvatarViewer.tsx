import { UserRound, UsersRound, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { FullScreenLayer, IconButton, Picture } from '../core/ui';
import { useAvatarImage } from './useAvatarImage';
import './AvatarViewer.css';

export interface AvatarViewerProps {
  visible: boolean;
  avatarUrl?: string | null;
  displayName: string;
  /** A group's picture closes wherever it is clicked. */
  isGroup?: boolean;
  onClose(): void;
}

/** The picture of a person or group in the whole window. */
export function AvatarViewer({ visible, ...picture }: AvatarViewerProps) {
  return visible && <Viewer {...picture} />;
}

function Viewer(props: Omit<AvatarViewerProps, 'visible'>) {
  const { avatarUrl, displayName, isGroup, onClose } = props;
  const { t } = useTranslation();
  const { url, alPerderse } = useAvatarImage(avatarUrl);
  const DefaultIcon = isGroup ? UsersRound : UserRound;
  return (
    <FullScreenLayer
      label={displayName}
      className="avatar-viewer"
      onClose={onClose}
      onClick={({ target, currentTarget }) => (isGroup || target === currentTarget) && onClose()}
    >
      <header>
        <h2 dir="auto">{displayName}</h2>
        <IconButton label={t('common.close')} onClick={onClose}>
          <X size={20} />
        </IconButton>
      </header>
      {url ? (
        <Picture src={url} alt={displayName} onError={alPerderse} />
      ) : (
        <DefaultIcon size={160} />
      )}
    </FullScreenLayer>
  );
}
