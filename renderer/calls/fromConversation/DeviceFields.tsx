import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { Select } from '../../core/ui';
import { type AudioDevice, useAudioDevices } from '../../rooms';

export interface DeviceFieldsProps {
  inputDeviceId: string | null;
  outputDeviceId: string | null;
  onInputDeviceChange(deviceId: string): void;
  onOutputDeviceChange(deviceId: string): void;
}

/** The microphone and what one hears with. Proposes a device of each kind as soon as there is one. */
export function DeviceFields(props: DeviceFieldsProps) {
  const { inputDeviceId, outputDeviceId, onInputDeviceChange, onOutputDeviceChange } = props;
  const { t } = useTranslation();
  const { inputs, outputs } = useAudioDevices();
  return (
    <>
      <DeviceField
        label={t('devices.microphone')}
        devices={inputs}
        deviceId={inputDeviceId}
        onChange={onInputDeviceChange}
      />
      <DeviceField
        label={t('devices.speaker')}
        devices={outputs}
        deviceId={outputDeviceId}
        onChange={onOutputDeviceChange}
      />
    </>
  );
}

function DeviceField(props: {
  label: string;
  devices: readonly AudioDevice[];
  deviceId: string | null;
  onChange(deviceId: string): void;
}) {
  const { label, devices, deviceId, onChange } = props;
  const proposed = devices.find((device) => device.deviceId === 'default') ?? devices[0];
  const propose = useEffectEvent((device: AudioDevice) => onChange(device.deviceId));
  // Also in the place of one that has been unplugged since it was chosen.
  const isChosen = devices.some((device) => device.deviceId === deviceId);
  useEffect(() => {
    if (proposed && !isChosen) propose(proposed);
  }, [proposed, isChosen]);

  return (
    <div className="call-setup-field">
      <span aria-hidden>{label}</span>
      <Select
        label={label}
        options={devices.map((device) => ({ value: device.deviceId, label: device.label }))}
        value={deviceId ?? ''}
        disabled={devices.length === 0}
        onChange={onChange}
      />
    </div>
  );
}
