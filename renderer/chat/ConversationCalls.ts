import type { ReactNode } from 'react';
import type { ChatRouteState } from '../core/chatRouteState';
import { handedIn } from '../core/handedIn';
import type { Contact } from '../people';

export interface ConversationCallsProps {
  conversationId: string;
  isGroup: boolean;
  /** The other person's id, or the group's. */
  userId: string;
  /** The conversation's name. */
  username: string;
  /** The other person; groups have none. */
  contact?: Contact;
  /** The call that the person probably came for. */
  sugerirLlamada?: ChatRouteState['sugerirLlamada'];
}

/** The buttons beside a conversation's name that call whoever is on the other side. */
export const ConversationCalls = handedIn((_props: ConversationCallsProps): ReactNode => null);
