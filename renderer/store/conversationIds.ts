/** The same for both of them. */
export function directConversationId(userId: string, otherUserId: string): string {
  return [userId, otherUserId].sort().join('_');
}

/** A pair of people has one "_". The ids of groups have none, or the four of a UUID. */
export function isGroupConversationId(id: string): boolean {
  const { length } = id.split('_');
  return length === 1 || length === 5;
}
