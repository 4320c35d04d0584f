import { useTranslation } from 'react-i18next';
import { Button, Dialog } from '../../core/ui';
import { DisplayOptionBoxes } from './DisplayOptionBoxes';
import type { VoiceNoteDisplayOptions } from './displayOptions';

export interface DisplayOptionsModalProps {
  visible: boolean;
  onClose: () => void;
  displayOptions: VoiceNoteDisplayOptions;
  onChangeDisplayOptions: (options: VoiceNoteDisplayOptions) => void;
}

/** What the chat shows of one translated note. */
export function DisplayOptionsModal(props: DisplayOptionsModalProps) {
  const { visible, onClose, displayOptions, onChangeDisplayOptions } = props;
  const { t } = useTranslation();
  if (!visible) return null;
  return (
    <Dialog
      title={t('audioProcessing.displayOptions')}
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={onClose}>
          {t('common.done')}
        </Button>
      }
    >
      <DisplayOptionBoxes options={displayOptions} onChange={onChangeDisplayOptions} />
    </Dialog>
  );
}
