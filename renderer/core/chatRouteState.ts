/** What whoever opens a conversation already knows about it. */
export interface ChatRouteState {
  conversationId: string;
  /** The name to show at once. */
  username: string;
  /** The other person's id, or the group's. */
  userId: string;
  isGroup: boolean;
  sugerirLlamada?: 'audio' | 'video';
}
