import type { Meeting } from '../data';

/** The application finds the join code in the name of the room. */
export const roomOf = (meeting: Meeting): string => `meeting_${meeting.join_code}`;
