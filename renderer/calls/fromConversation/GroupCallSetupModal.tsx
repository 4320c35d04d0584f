/*
 * Shows the dialog in which a group call is prepared, with devices and a switch for translation.
 * Unlike the dialog for one person, it keeps the choices in its own state and hands them over
 * together in onConfirm. DeviceFields writes its proposals into the same state, so the system's
 * devices are handed on even if the person touches nothing.
 */
import { Users, Video } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Dialog, SettingRow, Switch } from '../../core/ui';
import { DeviceFields } from './DeviceFields';
import './callSetup.css';

export interface GroupCallSetupModalProps {
  visible: boolean;
  groupName: string;
  /** A device is null where the computer has none. */
  onConfirm(
    inputDeviceId: string | null,
    outputDeviceId: string | null,
    translationEnabled: boolean,
  ): void;
  onCancel(): void;
}

/** Before a call with a group. What was chosen is still there when it opens again. */
export function GroupCallSetupModal(props: GroupCallSetupModalProps) {
  const { visible, groupName, onConfirm, onCancel } = props;
  const { t } = useTranslation();
  // Null until DeviceFields proposes a device, which it doesn't do while the list is empty.
  const [inputDeviceId, setInputDeviceId] = useState<string | null>(null);
  const [outputDeviceId, setOutputDeviceId] = useState<string | null>(null);
  const [isTranslated, setIsTranslated] = useState(false);
  // Stands after the hooks: the component stays mounted while hidden, which is what keeps the
  // state, and React needs the same hooks in the same order.
  if (!visible) return null;
  return (
    <Dialog
      title={t('groups.call.groupCall')}
      className="call-setup"
      onClose={onCancel}
      actions={
        <>
          <Button variant="outline" onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button
            variant="primary"
            onClick={() => onConfirm(inputDeviceId, outputDeviceId, isTranslated)}
          >
            <Video size={18} />
            {t('groups.call.startCall')}
          </Button>
        </>
      }
    >
      <p className="call-setup-group">
        <Users size={20} />
        <bdi>{groupName}</bdi>
      </p>
      <DeviceFields
        inputDeviceId={inputDeviceId}
        outputDeviceId={outputDeviceId}
        onInputDeviceChange={setInputDeviceId}
        onOutputDeviceChange={setOutputDeviceId}
      />
      <SettingRow
        label={t('groups.call.translation')}
        description={t(
          isTranslated ? 'groups.call.translationEnabled' : 'groups.call.translationDisabled',
        )}
        control={<Switch checked={isTranslated} onChange={setIsTranslated} />}
      />
    </Dialog>
  );
}
