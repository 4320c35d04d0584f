export * from './binding';
export * from './messages';
export * from './panel';
export {
  clearMeetingFileInfoCache,
  type HistoryPage,
  type HistoryResult,
  type MeetingChatAttachment,
  type MeetingChatMessage,
  MeetingChatService,
  parseTimeValue,
} from './service';
