import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';

/** All windows load the same page. */
export type WindowKind =
  'main' | 'call' | 'meeting' | 'participant1' | 'participant2' | 'localTranslation';

export async function decideWindowKind(): Promise<WindowKind> {
  const kindByAddress = readWindowKind();
  if (kindByAddress) {
    logger.general.info(`[App] Ventana por la dirección: ${kindByAddress}`);
    return kindByAddress;
  }
  const kind = await askWindowKind();
  logger.general.info(`[App] Ventana por el proceso principal: ${kind}`);
  return kind;
}

function isCallWindowUrl(): boolean {
  return readFlag('callWindow') === 'true';
}

function isMeetingWindowUrl(): boolean {
  return readFlag('meetingWindow') === 'true';
}

function isLocalTranslationWindowUrl(): boolean {
  return readFlag('localTranslationWindow') === 'true';
}

function participantWindowNumber(): 1 | 2 | null {
  const flag = readFlag('participantWindow');
  if (flag === '1') return 1;
  return flag === '2' ? 2 : null;
}

/** What the page's address says. Only the main window's says nothing. */
export function readWindowKind(): WindowKind | null {
  if (isCallWindowUrl()) return 'call';
  if (isMeetingWindowUrl()) return 'meeting';
  const participant = participantWindowNumber();
  if (participant) return `participant${participant}`;
  return isLocalTranslationWindowUrl() ? 'localTranslation' : null;
}

/** A page without the desktop is a main window as well. */
async function askWindowKind(): Promise<WindowKind> {
  try {
    if (await desktopApi.callWindow.isCallWindow()) return 'call';
    const participant = await desktopApi.localTranslationWindow.isParticipantWindow();
    if (participant === 1 || participant === 2) return `participant${participant}`;
    if (await desktopApi.meetingWindow.isMeetingWindow()) return 'meeting';
    const isInPerson = await desktopApi.localTranslationWindow.isLocalTranslationWindow();
    return isInPerson ? 'localTranslation' : 'main';
  } catch {
    return 'main';
  }
}

function readFlag(name: string): string | null {
  return new URLSearchParams(location.search).get(name);
}
