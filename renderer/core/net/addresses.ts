import { API_BASE, API_HOST, API_HTTP } from '../constants';
import { readUrl } from '../helpers';
import { trimmedText } from './answerFields';

const ORIGIN = API_HTTP + API_HOST;
const SCHEME = /^[a-z][a-z0-9+.-]*:/i;
const WEB_SCHEME = /^https?:\/\//i;

/** Whether an absolute address is the service's own: only there may the session's token go. */
export function isTrustedHost(address: string): boolean {
  const url = readUrl(address);
  return url !== undefined && `${url.protocol}//${url.host}` === ORIGIN;
}

/** The address of a stored file. Addresses on other hosts stay what they are. */
export function resolveFileUrl(reference: unknown): string | undefined {
  const path = trimmedText(reference);
  if (!path || WEB_SCHEME.test(path)) return path;
  const absolute = withSlash(path);
  const hasPrefix = absolute === API_BASE || absolute.startsWith(`${API_BASE}/`);
  return ORIGIN + (hasPrefix ? '' : API_BASE) + absolute;
}

/** The address of a person's picture, unless it only looks like one. */
export function usableAvatarUrl(reference: unknown): string | undefined {
  const address = trimmedText(reference);
  // What is left of a missing id once it was written into a path.
  if (!address || /undefined|null|\/nan/i.test(address) || address.endsWith('/')) return undefined;
  return address;
}

/** The address of a person's or group's picture; nothing for one that the service doesn't keep. */
export function resolveAvatarUrl(reference: unknown): string | undefined {
  const path = usableAvatarUrl(reference);
  if (!path) return undefined;
  const address = WEB_SCHEME.test(path) ? path : ORIGIN + withSlash(path);
  return isTrustedHost(address) ? address : undefined;
}

/** The address of a picture after news of its person: null takes it away, an absent one says nothing. */
export function avatarAfter<Kept>(told: string | null | undefined, kept: Kept) {
  return told === null ? null : told || kept;
}

/** An address that the page may load a picture, sound or video from. */
export function resolveMediaUrl(reference: unknown): string | undefined {
  const address = trimmedText(reference);
  if (!address || address.startsWith('blob:')) return address;
  if (SCHEME.test(address)) return isTrustedHost(address) ? address : undefined;
  return resolveFileUrl(address);
}

function withSlash(path: string): string {
  return path.startsWith('/') ? path : `/${path}`;
}
