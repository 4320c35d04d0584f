import { Copy, Download, Forward, Reply, Trash2, X } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '../../core/ui';
import './SelectionBar.css';

export interface SelectionBarProps {
  selectedCount: number;
  canCopy: boolean;
  canDownload: boolean;
  onCancel(): void;
  onDelete(): void;
  onCopy(): void;
  onForward(): void;
  onDownload(): void;
}

/** What can be done with the selected messages together; only one at a time can be answered. */
export function SelectionBar(props: SelectionBarProps) {
  const { selectedCount, canCopy, canDownload } = props;
  const { t } = useTranslation();
  // The menu that the selection began with is gone; the arrows go on from its message.
  useEffect(() => document.querySelector<HTMLElement>('.message-mark:checked')?.focus(), []);

  return (
    <div className="selection-bar" role="toolbar" aria-label={t('chat.contextMenu.select')}>
      <IconButton label={t('common.cancel')} onClick={props.onCancel}>
        <X size={18} />
      </IconButton>
      <output>{selectedCount}</output>
      <IconButton label={t('chat.delete')} onClick={props.onDelete}>
        <Trash2 size={18} />
      </IconButton>
      {canCopy && (
        <IconButton label={t('chat.copy')} onClick={props.onCopy}>
          <Copy size={18} />
        </IconButton>
      )}
      <IconButton label={t('chat.forward')} onClick={props.onForward}>
        <Forward size={18} />
      </IconButton>
      {canDownload && (
        <IconButton label={t('chat.download')} onClick={props.onDownload}>
          <Download size={18} />
        </IconButton>
      )}
      <IconButton label={t('chat.reply')} disabled>
        <Reply size={18} />
      </IconButton>
    </div>
  );
}
