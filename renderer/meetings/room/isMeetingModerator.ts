interface Standing {
  /** As the room's session tells it. */
  isModerator: boolean;
  organizerUserId: string | undefined;
  myUserId: string | undefined;
}

/** Who leads a meeting, also where the session doesn't know that the meeting is theirs. */
export function isMeetingModerator({ isModerator, organizerUserId, myUserId }: Standing): boolean {
  return isModerator || Boolean(organizerUserId && organizerUserId === myUserId);
}
