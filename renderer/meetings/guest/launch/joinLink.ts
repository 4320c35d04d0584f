import { readUrl } from '../../../core/helpers';

export interface JoinLink {
  /** Nine digits. */
  joinCode: string;
  /** Lets in the person to whom the link was sent, without a passcode. */
  inviteToken?: string;
  /** What the person may speak; a proposal of whoever sent the link. */
  language?: string;
}

const PATH = /^\/j\/(\d{9})\/?$/;

/** Null for an address that leads to no meeting. */
export function parseJoinLink(address: string): JoinLink | null {
  const url = readUrl(address);
  const joinCode = url && PATH.exec(url.pathname)?.[1];
  if (!joinCode) return null;
  const { searchParams } = url;
  return {
    joinCode,
    inviteToken: searchParams.get('t') || undefined,
    language: searchParams.get('lang') || undefined,
  };
}
