/** The same for both of them. */
export function directConversationId(userId: string, otherUserId: string): string {
  return [userId, otherUserId].sort().join('_');
}
