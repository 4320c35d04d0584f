export { useConnectionCare } from './connectionCare';
export { useBadge, useConversationListStorageSync, useNoticesOfUnread } from './conversationList';
export { explainShut, LocalDataStore, retryLocalData } from './localData';
export { useSyncAlReconectar } from './reconnectResync';
export { showNews } from './showNews';
export { FIRST_SYNC } from './startup';
export { useMainWindowStartup } from './useMainWindowStartup';
export { useSessionEvents } from './useSessionEvents';
