import i18next from 'i18next';
import type { CallWindowRecord } from '../../../bridge';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { withinTime } from '../../core/helpers';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { isCallUnderWay } from './callsUnderWay';

/** A window whose call is over says so for a moment, and then closes. */
const LONGEST_FAREWELL_MS = 2500;

/** What the window was opened with last; without a session for a call that it places itself. */
let shown: CallWindowRecord | undefined;

/**
 * Whether the one window of calls can take another one, now or in a moment. It also knows of calls
 * that it has placed by itself.
 */
export async function isCallWindowFree(): Promise<boolean> {
  if (!hasDesktop()) return true;
  const { callWindow } = desktopApi;
  let stopListening = () => {};
  const closed = new Promise<void>((resolve) => {
    stopListening = callWindow.onCallWindowClosed(resolve);
  });
  try {
    if (await callWindow.getData()) await withinTime(closed, LONGEST_FAREWELL_MS);
    return true;
  } catch {
    return false;
  } finally {
    stopListening();
  }
}

/** Whether the person is in a call, here or in its window, and can't begin another one. */
export async function isBusyWithCall(): Promise<boolean> {
  return isCallUnderWay() || !(await isCallWindowFree());
}

/** Who calls again at once need not wait until the end of the last call has been read. */
export async function openOnceFree(record: CallWindowRecord) {
  const { callWindow } = desktopApi;
  let answer = await callWindow.open(record);
  if (answer.success && answer.alreadyOpen && (await isCallWindowFree())) {
    answer = await callWindow.open(record);
  }
  if (!answer.success) return answer;
  if (!answer.alreadyOpen) shown = record;
  else if (!isSecondPress(record)) {
    logger.call.warn('[CallWindow] Ya hay otra llamada en la ventana');
    showErrorNotice(i18next.t('phoneNumbers.errors.call_in_progress'));
  }
  return answer;
}

export function hasCallWindow(callSessionId: string | null): boolean {
  return callSessionId !== null && callSessionId === shown?.callSessionId;
}

/** Whether the window was opened for a call to the same person already. */
function isSecondPress({ callDirection, remoteUserId }: CallWindowRecord): boolean {
  const isSamePerson = remoteUserId !== undefined && remoteUserId === shown?.remoteUserId;
  return callDirection === 'outgoing' && isSamePerson;
}
