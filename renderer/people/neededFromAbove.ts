import { handedIn } from '../core/handedIn';

/** Whether the person is in a call or a meeting. */
export const isInCall = handedIn(() => false);

/** Hears whenever that may have changed, until the answer is called. */
export const onCallChanges = handedIn((_listener: () => void) => () => {});

/** Hears of whom the person has blocked, here or on another device. */
export const onBlocked = handedIn((_userId: string) => {});

/** Hears of new, changed and gone groups. The list of chats shows them, too. */
export const onGroupsChanged = handedIn(async () => {});
