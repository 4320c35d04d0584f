import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { trimmedText } from '../net';
import { storage } from '../storage';

const DEVICE_ID_KEY = 'tavio.device.id';

/** Becomes the installation's id when none is stored yet. */
const freshId = crypto.randomUUID();
let deviceName: Promise<string | null> | undefined;

/**
 * By this the service knows the sessions of this installation. It belongs to the computer and not to
 * the account, so it stays when the person signs out.
 */
export function getDeviceId(): string {
  const known = storage.getItem(DEVICE_ID_KEY);
  if (known) return known;
  storage.setItem(DEVICE_ID_KEY, freshId);
  return freshId;
}

/** What the person calls this computer, as the list of open sessions shows it. Asked once. */
export function getDeviceName(): Promise<string | null> {
  deviceName ??= askDeviceName();
  return deviceName;
}

async function askDeviceName(): Promise<string | null> {
  if (!hasDesktop()) return null;
  try {
    return trimmedText(await desktopApi.nombreDelAparato()) ?? null;
  } catch (error) {
    logger.auth.warn('[Aparato] No se pudo saber el nombre de este ordenador:', error);
    return null;
  }
}
