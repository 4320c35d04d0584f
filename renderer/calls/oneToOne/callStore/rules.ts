import i18next from 'i18next';
import { trimmedText } from '../../../core/net';
import { isSwitchedOn, otherCallText } from '../../api';

export function callTypeOf(call: {
  call_type?: unknown;
  video_enabled?: unknown;
}): 'audio' | 'video' {
  return call.call_type === 'video' || isSwitchedOn(call.video_enabled) ? 'video' : 'audio';
}

/** Another device of this person has answered, or somebody else at a number that several people share. */
export function isCallTaken(status: number, error: string): boolean {
  return error === 'call_taken' || (status === 409 && !otherCallText(error));
}

/** The service decides whether a call is translated, if it says so clearly. */
export function resolveTranslationFlag(
  answered: unknown,
  asked: boolean,
): { translationEnabled: boolean; isContradicted: boolean } {
  const isClear = [true, false, 1, 0].includes(answered as boolean);
  const translationEnabled = isClear ? Boolean(answered) : asked;
  return { translationEnabled, isContradicted: translationEnabled !== asked };
}

interface LanguagePair {
  caller: string;
  callee: string;
}

/** The languages that the caller has chosen for this call alone. */
export function languageOverrides(proposed: LanguagePair | undefined, chosen: LanguagePair) {
  const changed = (before = '', now = '') => {
    const [from, to] = [before.trim(), now.trim()];
    return from && to && from !== to ? to : undefined;
  };
  return {
    callerLanguageOverride: changed(proposed?.caller, chosen.caller),
    calleeLanguageOverride: changed(proposed?.callee, chosen.callee),
  };
}

/** Of the calls of two people who call each other at once, both sides have to keep the same one. */
export function outlives(session: string, theirs: string): boolean {
  return session.toLowerCase() < theirs.toLowerCase();
}

function isSessionClosedReason(reason: unknown): boolean {
  return typeof reason === 'string' && reason.toLowerCase() === 'session_closed';
}

/** Explains an end which nobody of the two has chosen. */
export function endedText(reason: unknown): string | null {
  const key = isSessionClosedReason(reason) ? 'sesiones.sessionClosed' : endedReasonKey(reason);
  return key && i18next.t(key);
}

function endedReasonKey(reason: unknown) {
  switch (trimmedText(reason)) {
    case 'timeout':
      return 'call.endedReason.timeout';
    case 'drain_timeout':
      return 'call.endedReason.serverDraining';
    default:
      return null;
  }
}
