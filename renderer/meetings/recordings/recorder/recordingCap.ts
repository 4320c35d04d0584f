import { storage } from '../../../core/storage';

export const RECORDING_CAP_SECONDS = 14_400;
export const RECORDING_STOP_MARGIN_SECONDS = 60;
export const RECORDING_WARN_SECONDS = 600;

const STORED_AS = 'actas:max-seconds';

/** What the service last said it takes. */
let maxSeconds: number | undefined;

/** Longer recordings would get no minutes. */
export function recordingCapSeconds(): number {
  return maxSeconds ?? RECORDING_CAP_SECONDS;
}

export function recordingLimits(seconds: number, capSeconds: number) {
  const stopAt = Math.max(1, capSeconds - RECORDING_STOP_MARGIN_SECONDS);
  const quedan = Math.max(0, stopAt - seconds);
  return { quedan, seAcaba: quedan <= RECORDING_WARN_SECONDS, hayQueParar: seconds >= stopAt };
}

export function rememberMaxSeconds(seconds: number): void {
  if (!take(seconds)) return;
  storage.setItem(STORED_AS, String(maxSeconds));
}

export function loadMaxSeconds(): void {
  take(Number(storage.getItem(STORED_AS) ?? Number.NaN));
}

function take(seconds: number): boolean {
  const isLimit = Number.isFinite(seconds) && seconds >= 1;
  if (isLimit) maxSeconds = Math.floor(seconds);
  return isLimit;
}
