export function isBlocked(
  blocked: ReadonlySet<string> | null | undefined,
  userId: string | null | undefined,
): boolean {
  return Boolean(userId && blocked?.has(userId));
}

/** Only a person can be blocked, no group and no meeting. */
export function isBlockableConversation(row: {
  is_group?: unknown;
  is_meeting?: unknown;
  user_id?: string | null;
}): boolean {
  return !row.is_group && !row.is_meeting && Boolean(row.user_id);
}
