import { create } from 'zustand';
import { logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import type { MessagesData, MessagesState } from './messagesState';

export const EMPTY: MessagesData = {
  conversations: [],
  currentConversation: null,
  messages: [],
  isLoading: false,
  isLoadingMore: false,
  error: null,
  laPrimeraCargaFallo: false,
  hasMoreMessages: true,
  isInitialized: false,
};

/** The screens' only door to conversations and their messages; one for each window. */
export const useMessagesStore = create<MessagesState>()((set) => ({
  ...EMPTY,
  async init() {
    try {
      await messagingSocketService.connect();
    } catch (error) {
      logger.messaging.warn('[Mensajería] Sin conexión al arrancar:', error);
    }
  },
  olvidarLaInicializacion() {},
  reset: () => set(EMPTY),
  clearError: () => set({ error: null }),
  setupSocketListeners: () => () => {},
  async loadConversations() {},
  searchConversations: async () => [],
  clearConversation: async () => false,
  deleteConversation: async () => false,
  setCurrentConversation: (currentConversation) => set({ currentConversation }),
  async loadMessages() {},
  async loadMoreMessages() {},
  async markConversationAsRead() {},
  sendMessage: async () => null,
  sendGroupMessage: async () => null,
  sendFileMessage: async () => null,
  sendGroupFileMessage: async () => null,
  pintarBurbujaDePreparacion: () => null,
  avanzarLaPreparacion() {},
  soltarBurbujaDePreparacion() {},
  editMessage: async () => false,
  async updateMessage() {},
  deleteMessageForMe: async () => false,
  deleteMessageForEveryone: async () => ({ success: false }),
  async marcarColgadosComoFallidos() {},
}));
