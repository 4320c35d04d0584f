import { useState, useSyncExternalStore } from 'react';
import { useLastingEffect } from '../../core/ui';
import { type DeviceTrouble, type DeviceWishes, OwnDevices } from './ownDevices';
import { useLatest } from './useLatest';

/** Microphone and camera of a conversation whose screen lasts as long as it does. */
export function useOwnDevices(
  first: DeviceWishes,
  onTrouble: (trouble: DeviceTrouble) => void,
): { devices: OwnDevices; isOn: DeviceWishes } {
  const latest = useLatest(onTrouble);
  const [devices] = useState(
    () => new OwnDevices(first, { onTrouble: (trouble) => latest.current(trouble) }),
  );
  const isOn = useSyncExternalStore(devices.onChange, devices.getWishes);
  useLastingEffect(() => devices.watch());
  return { devices, isOn };
}
