export * from './binding';
export * from './messages';
export * from './panel';
export {
  clearMeetingFileInfoCache,
  type HistoryPage,
  type HistoryResult,
  MAX_HISTORY_PAGE,
  type MeetingChatAttachment,
  type MeetingChatMessage,
  MeetingChatService,
  parseTimeValue,
} from './service';
