import { logger } from '../core/log';
import { currentAccountId } from '../core/session';
import * as conversations from './conversations';
import * as messages from './messages';
import { openAccountDatabase } from './openAccountDatabase';

/**
 * The messages and direct conversations that this computer keeps for the signed-in account. What
 * changes something rejects when it could not; what only reads answers its empty value, except for
 * the two lists that a screen is filled with.
 */
export class MessagesDatabase {
  private static readonly instance = new MessagesDatabase();
  private inicializadaPara: string | null = null;

  static getInstance(): MessagesDatabase {
    return MessagesDatabase.instance;
  }

  async init(): Promise<void> {
    const account = currentAccountId();
    if (account !== null && account === this.inicializadaPara) return;
    try {
      if (account !== null) await openAccountDatabase(account);
    } catch (error) {
      logger.messaging.error('❌ [MessagesDB] Error inicializando:', error);
      throw error;
    }
    await this.recalculateConversationPreviews();
    this.inicializadaPara = account;
  }

  readonly insertMessage = messages.insertMessage;
  readonly insertUnknownMessage = messages.insertUnknownMessage;
  readonly getMessages = messages.getMessages;
  readonly getMessageById = messages.getMessageById;
  readonly isGone = messages.isGone;
  readonly getMessage = messages.getMessage;
  readonly countUnreadMessages = messages.countUnreadMessages;
  readonly getNewestReceived = messages.getNewestReceived;
  readonly hasWrittenIn = messages.hasWrittenIn;
  readonly getMessagesCount = messages.getMessagesCount;
  readonly updateMessage = messages.updateMessage;
  readonly storeTranslation = messages.storeTranslation;
  readonly updateMessageFileId = messages.updateMessageFileId;
  readonly updateMessageDelivered = messages.updateMessageDelivered;
  readonly updateMessageRead = messages.updateMessageRead;
  readonly updateMessageReadBy = messages.updateMessageReadBy;
  readonly updateMessageLinkPreview = messages.updateMessageLinkPreview;
  readonly deleteMessage = messages.deleteMessage;
  readonly markMessageAsDeleted = messages.markMessageAsDeleted;
  readonly marcarBorradoAunqueNoEste = messages.marcarBorradoAunqueNoEste;
  readonly hasPendingMessages = messages.hasPendingMessages;
  readonly renewPendingMessages = messages.renewPendingMessages;
  readonly markOldPendingAsFailed = messages.markOldPendingAsFailed;
  readonly updateFileStatus = messages.updateFileStatus;
  readonly updateFileDownloadProgress = messages.updateFileDownloadProgress;
  readonly updateFileLocalPath = messages.updateFileLocalPath;
  readonly updateThumbnailLocalPath = messages.updateThumbnailLocalPath;

  readonly getNewestMessages = conversations.getNewestMessages;
  readonly getConversations = conversations.getConversations;
  readonly getConversation = conversations.getConversation;
  readonly searchConversations = conversations.searchConversations;
  readonly upsertConversation = conversations.upsertConversation;
  readonly markConversationAsRead = conversations.markConversationAsRead;
  readonly countUnreadAgain = conversations.countUnreadAgain;
  readonly updateConversationUsername = conversations.updateConversationUsername;
  readonly updateConversationUserInfo = conversations.updateConversationUserInfo;
  readonly updateUserProfile = conversations.updateUserProfile;
  readonly clearConversation = conversations.clearConversation;
  readonly deleteConversation = conversations.deleteConversation;
  readonly getDeletedConversationIds = conversations.getDeletedConversationIds;
  readonly recalculateConversationPreviews = conversations.recalculateConversationPreviews;
}
