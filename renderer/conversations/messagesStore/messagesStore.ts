/*
 * Joins the parts into one zustand store; all share the same `set` and `get`, so an action of one
 * part can call those of another.
 */
import { create } from 'zustand';
import { createConversationList } from './conversationList';
import { createMessageChanges } from './messageChanges';
import { EMPTY, type MessagesState } from './messagesState';
import { createOpenConversation } from './openConversation';
import { createSending } from './sending';
import { createSocketListeners } from './socketListeners';

/** The screens' only door to conversations and their messages; one for each window. */
export const useMessagesStore = create<MessagesState>()((set, get) => ({
  ...EMPTY,
  ...createConversationList(set, get),
  ...createOpenConversation(set, get),
  ...createSending(set, get),
  ...createMessageChanges(set, get),
  setupSocketListeners: createSocketListeners(get, set),
  clearError: () => set({ error: null }),
  // `set` merges, so the actions stay. `laPrimeraCargaFallo` comes after `EMPTY` and thereby keeps
  // its value.
  reset: () => set(({ laPrimeraCargaFallo }) => ({ ...EMPTY, laPrimeraCargaFallo })),
}));
