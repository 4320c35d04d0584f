export { type ChatScrollDecision, chatScrollDecision } from './chatScrollDecision';
export {
  type AttachmentCheck,
  type AttachRefusal,
  checkAttachments,
  type RejectedFile,
  summarizeAttachRefusal,
} from './checkAttachments';
export {
  attachmentSizeLimit,
  isAllowedFileKind,
  isAttachmentSizeAllowed,
  MAX_IMAGE_SOURCE_BYTES,
  MEETING_ATTACH_ACCEPT,
} from './fileRules';
export {
  formatQuoteDuration,
  type QuoteEssentials,
  type QuoteKind,
  type QuotePictureSource,
  type QuoteSummary,
  quoteEssentials,
  quoteLine,
  toQuoteSummary,
} from './quotes';
export { filesFromDataTransfer, hasDraggedFiles } from './transferredFiles';
