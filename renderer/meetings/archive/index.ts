export { deleteSharedFiles } from './deleteSharedFiles';
export { MeetingArchive } from './MeetingArchive';
export { MeetingTranscriptDownloads } from './MeetingTranscriptDownloads';
export { type MeetingTranscriptStatus, readTranscriptStatus } from './transcript';
