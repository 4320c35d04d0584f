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
export { LinkPreviewCard } from './LinkPreviewCard';
export { openWebAddress } from './openWebAddress';
export {
  previewImageAddress,
  useOwnPreviewImage,
  useReceivedPreviewThumbnail,
} from './previewPictures';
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
export { ReplyQuote } from './ReplyQuote';
export { filesFromDataTransfer, filesFromPaste, hasDraggedFiles } from './transferredFiles';
export { useLinkPreviewDraft } from './useLinkPreviewDraft';
export { useQuoteThumbnail } from './useQuoteThumbnail';
