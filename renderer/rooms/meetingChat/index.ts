export * from './binding';
export * from './messages';
export * from './panel';
export {
  areFilesUnderWay,
  clearMeetingFileInfoCache,
  type HistoryPage,
  type HistoryResult,
  type MeetingChatAttachment,
  type MeetingChatMessage,
  MeetingChatService,
  parseTimeValue,
  whenFilesAreSent,
} from './service';
