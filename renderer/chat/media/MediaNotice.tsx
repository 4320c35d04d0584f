import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../core/ui';
import './MediaNotice.css';

export interface MediaNoticeProps {
  icon: ReactNode;
  children: ReactNode;
  /** In the size of what it stands for. */
  style: CSSProperties;
  /** With the way out. */
  onRetry?(): void;
  onContextMenu?(event: MouseEvent): void;
}

/** Stands where a picture or video can't be shown. */
export function MediaNotice({ icon, children, onRetry, ...rest }: MediaNoticeProps) {
  const { t } = useTranslation();
  return (
    <div {...rest} className="media-notice">
      {icon}
      <p>{children}</p>
      {onRetry && (
        <Button variant="link" size="sm" onClick={onRetry}>
          {t('common.retry')}
        </Button>
      )}
    </div>
  );
}
