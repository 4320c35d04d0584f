import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { AttachRefusal } from '../../../chat';
import { IconButton, Spinner } from '../../../core/ui';
import type { UploadRefusal } from '../service';
import { attachRefusalText } from './attachRefusalText';
import './AttachNotice.css';

export type AttachNotice = AttachRefusal<UploadRefusal | undefined>;

interface AttachRefusalNoticeProps {
  notice: AttachNotice & { kind: 'attach' };
  onDismiss(): void;
}

/** Which of the chosen files were not sent, and why. */
export function AttachRefusalNotice({ notice, onDismiss }: AttachRefusalNoticeProps) {
  const { name, reason, others } = notice;
  const { t } = useTranslation();
  return (
    <div className="attach-notice" role="alert">
      <p>
        {name && (
          <>
            <strong dir="auto">{name}</strong>:{' '}
          </>
        )}
        {attachRefusalText(t, reason)}
        {others > 0 && ` ${t('call.chat.attachAndOthers', { count: others })}`}
      </p>
      <IconButton size="sm" label={t('common.close')} onClick={onDismiss}>
        <X size={16} />
      </IconButton>
    </div>
  );
}

export function UploadingNotice() {
  const { t } = useTranslation();
  return (
    <p className="attach-notice" role="status">
      <Spinner size={14} label="" />
      {t('chat.uploading')}
    </p>
  );
}
