/*
 * Offers a microphone and a speaker and fills in a choice that is absent or no longer listed.
 * useAudioDevices supplies both lists, DeviceField turns one into options, and its effect reports
 * the system's device through the same onChange as a choice by hand. The parent must store that
 * value and pass it back, since no choice is kept here.
 */
import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { Select } from '../../core/ui';
import { type AudioDevice, DEFAULT_DEVICE_ID, useAudioDevices } from '../../rooms';

export interface DeviceFieldsProps {
  inputDeviceId: string | null;
  outputDeviceId: string | null;
  onInputDeviceChange(deviceId: string): void;
  onOutputDeviceChange(deviceId: string): void;
}

/** The microphone and what one hears with. Proposes what the system uses as soon as there is a device. */
export function DeviceFields(props: DeviceFieldsProps) {
  const { inputDeviceId, outputDeviceId, onInputDeviceChange, onOutputDeviceChange } = props;
  const { t } = useTranslation();
  const { inputs, outputs, isLoading } = useAudioDevices();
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
      {!isLoading && inputs.length === 0 && (
        <p className="call-setup-problem" role="alert">
          {t('call.microphoneFailed')}
        </p>
      )}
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
  const { t } = useTranslation();
  const options = devices.map((device) => ({ value: device.deviceId, label: device.label }));
  const systemsChoice = devices.find(({ isDefault }) => isDefault)?.deviceId ?? DEFAULT_DEVICE_ID;
  // Added so that the generic id can be selected and counts as present below. If the headset is
  // marked as the default, its own id is proposed instead. With no devices the list stays empty,
  // which disables the field.
  if (devices.length > 0 && systemsChoice === DEFAULT_DEVICE_ID) {
    options.unshift({ value: DEFAULT_DEVICE_ID, label: t('devices.systemDefault') });
  }
  // Reads the onChange and systemsChoice of the latest render without making them dependencies, so
  // the effect runs again only when mustPropose changes.
  const propose = useEffectEvent(() => onChange(systemsChoice));
  // Also in the place of one that has been unplugged since it was chosen.
  const mustPropose = options.length > 0 && !options.some(({ value }) => value === deviceId);
  // An effect, since the proposal sets state in the parent. Once that value comes back,
  // mustPropose turns false; unplugging the device turns it true again.
  useEffect(() => {
    if (mustPropose) propose();
  }, [mustPropose]);

  return (
    <div className="call-setup-field">
      <span aria-hidden>{label}</span>
      <Select
        label={label}
        options={options}
        value={deviceId ?? ''}
        disabled={options.length === 0}
        onChange={onChange}
      />
    </div>
  );
}
