export type { FileProgress, PickedFile, UploadResult } from './files';
export { directConversationId, type IncomingChatMessage } from './messages';
export {
  type ConversationSummary,
  type FileToSend,
  type MessagesState,
  type TextToSend,
  useMessagesStore,
} from './messagesStore';

/** Begins the local-storage key of an account's meeting chat list. */
export const MEETING_CONVERSATIONS_KEY = 'kolo_meeting_convos_';

export const syncService = {
  async init(_ownerId: string | null) {},
  needsFullSync: () => true,
  sync: async (_resources: string[], _options: { messagesLimit: number }) => true,
  olvidarLaSesion() {},
};

export const currentUserHelper = { reset() {} };
export const linkPreviewService = { clearCache() {} };

/** Translations of what arrives go into the language that this answers. */
export function setPreferredLanguageGetter(_getter: () => string | undefined): void {}

/** The list is empty because nothing could be fetched, and may say so. */
export function markFirstLoadFailed(): void {}
export function clearFirstLoadFailed(): void {}

/** Where an account keeps how far it has synchronised. */
export function syncKeyNames(ownerId: string | null) {
  const end = ownerId ? `_${ownerId}` : '';
  return { testigo: `kolo_sync_token${end}`, cuando: `kolo_last_sync_time${end}` };
}
