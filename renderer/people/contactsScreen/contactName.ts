import type { Contact } from '../contact';

export function contactName({ displayName, username }: Contact): string {
  return displayName || username;
}
