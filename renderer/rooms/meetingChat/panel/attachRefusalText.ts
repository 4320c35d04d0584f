import type { TFunction } from 'i18next';

const KEYS = {
  'empty-or-folder': 'attachEmpty',
  'too-large': 'attachTooLarge',
  'kind-not-allowed': 'attachKindNotAllowed',
  'over-count': 'attachTooMany',
  'not-in-meeting': 'attachNotInMeeting',
  'in-lobby': 'attachInLobby',
  'files-closed': 'attachClosed',
  cancelled: 'attachCancelled',
  'no-such-meeting': 'attachNoMeeting',
  failed: 'attachFailed',
} as const;

/** Why a file was not sent; empty for a reason that nobody knows. */
export function attachRefusalText(t: TFunction, reason: string | undefined): string {
  const key = Object.entries(KEYS).find(([known]) => known === reason)?.[1];
  return key ? t(`call.chat.${key}`) : '';
}
