import { UserRound, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '../../core/ui';
import { useAvatarImage } from '../../people';
import { FullScreenLayer } from '../media';
import './AvatarViewer.css';

export interface AvatarViewerProps {
  visible: boolean;
  avatarUrl?: string | null;
  displayName: string;
  onClose(): void;
}

/** Somebody's picture in the whole window. */
export function AvatarViewer({ visible, ...picture }: AvatarViewerProps) {
  return visible && <Viewer {...picture} />;
}

function Viewer({ avatarUrl, displayName, onClose }: Omit<AvatarViewerProps, 'visible'>) {
  const { t } = useTranslation();
  const { url, alPerderse } = useAvatarImage(avatarUrl);
  return (
    <FullScreenLayer
      label={displayName}
      className="avatar-viewer"
      onClose={onClose}
      onClick={({ target, currentTarget }) => target === currentTarget && onClose()}
    >
      <header>
        <h2 dir="auto">{displayName}</h2>
        <IconButton label={t('common.close')} onClick={onClose}>
          <X size={20} />
        </IconButton>
      </header>
      {url ? (
        <img src={url} alt={displayName} draggable={false} onError={alPerderse} />
      ) : (
        <UserRound size={160} />
      )}
    </FullScreenLayer>
  );
}
