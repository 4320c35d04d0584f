import i18next from 'i18next';

export type ConnectionType = 'bluetooth' | 'usb' | 'builtin' | 'unknown';

export interface AudioDevice {
  deviceId: string;
  /** Tells it from every other one in its list. */
  label: string;
  kind: 'audioinput' | 'audiooutput';
  /** Shared by the microphone and the loudspeaker of one headset. */
  groupId: string;
  /** The system's own choice, as far as it tells which one that is. */
  isDefault: boolean;
  connectionType: ConnectionType;
}

/** The pseudo-device that stands for the system's own choice. */
export const DEFAULT_DEVICE_ID = 'default';
const FALLBACK_NAMES = {
  audioinput: 'devices.microphone',
  audiooutput: 'devices.speaker',
} as const;
/** The first one that fits holds. */
const CONNECTIONS: [ConnectionType, RegExp][] = [
  ['bluetooth', /bluetooth|airpods|bt /],
  ['usb', /usb|external|pro x/],
  ['builtin', /built-in|internal|macbook|speakers/],
];

/** In the system's order, without its pseudo-device. */
export function listAudioDevices(
  devices: MediaDeviceInfo[],
  kind: AudioDevice['kind'],
): AudioDevice[] {
  const ofKind = devices.filter((device) => device.kind === kind);
  const own = ofKind.filter(({ deviceId }) => deviceId !== DEFAULT_DEVICE_ID);
  const pseudo = ofKind.find(({ deviceId }) => deviceId === DEFAULT_DEVICE_ID);
  const chosen = pseudo && findDeviceBehind(pseudo, own);
  return removeDuplicates(
    own.map((device) => mapToAudioDevice(device, kind, device.deviceId === chosen?.deviceId)),
  );
}

/** The engine writes "Default - Headset", in its own language, or no more than "Default". */
function findDeviceBehind({ label, groupId }: MediaDeviceInfo, devices: MediaDeviceInfo[]) {
  const named = devices.filter((device) => device.label && label.endsWith(` - ${device.label}`));
  // A sound card with several outputs is one group.
  const candidates = named.length > 0 ? named : devices;
  return candidates.find((device) => groupId && device.groupId === groupId) ?? named[0];
}

/** Devices of the same name get numbers: "Headset (1)", "Headset (2)". */
function removeDuplicates(devices: AudioDevice[]): AudioDevice[] {
  const names = devices.map(({ label }) => plainName(label));
  return devices.map((device, at) => {
    const name = names[at] ?? '';
    const isOnly = names.indexOf(name) === names.lastIndexOf(name);
    const number = names.slice(0, at + 1).filter((other) => other === name).length;
    return { ...device, label: isOnly ? name : `${name} (${number})` };
  });
}

function mapToAudioDevice(
  device: MediaDeviceInfo,
  kind: AudioDevice['kind'],
  isDefault: boolean,
): AudioDevice {
  const { deviceId, groupId, label } = device;
  return {
    deviceId,
    // Without the permission to use them, devices have no names.
    label: plainName(label) || `${i18next.t(FALLBACK_NAMES[kind])} ${deviceId.slice(0, 8)}`,
    kind,
    groupId,
    isDefault,
    connectionType: detectConnectionType(label),
  };
}

export function detectConnectionType(label: string): ConnectionType {
  const lowerCase = label.toLowerCase();
  return CONNECTIONS.find(([, pattern]) => pattern.test(lowerCase))?.[0] ?? 'unknown';
}

function plainName(label: string): string {
  return label.replace(/^Default - /, '').trim();
}
