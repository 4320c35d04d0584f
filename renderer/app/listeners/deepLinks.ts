import { logger, urlTemplate } from '../../core/log';
import { parseInviteToken, parseMeetingCode } from '../../core/meetings';

/** A screen, and what it needs to know. */
export interface DeepLinkDestination {
  path: string;
  state: { joinCode: string; inviteToken: string | undefined };
}

let remembered: DeepLinkDestination | undefined;

/** Nothing for a link that leads to no meeting. */
export function deepLinkTarget(link: string): DeepLinkDestination | undefined {
  const joinCode = parseMeetingCode(link);
  if (joinCode) {
    return { path: '/meetings/join', state: { joinCode, inviteToken: parseInviteToken(link) } };
  }
  logger.general.warn('[DeepLink] Enlace no reconocido:', urlTemplate(link));
  return undefined;
}

/** For who still has to sign in. Only the latest counts. */
export function rememberDeepLink(destination: DeepLinkDestination): void {
  remembered = destination;
}

export function takeRememberedDeepLink(): DeepLinkDestination | undefined {
  const destination = remembered;
  remembered = undefined;
  return destination;
}
