import { handedIn } from '../core/handedIn';

/** A person as the service describes them. */
export interface FetchedPerson {
  id: string;
  username: string;
  displayName?: string;
  avatar?: string;
  preferredLanguage?: string;
  isOnline?: boolean;
}

/** Fetches people whom this computer doesn't know yet. */
export const fetchMissingPeople = handedIn(
  async (_userIds: string[]): Promise<FetchedPerson[]> => [],
);
