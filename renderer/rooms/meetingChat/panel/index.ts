export { UploadingNotice } from './AttachNotice';
export { attachRefusalText } from './attachRefusalText';
export { CLOSED_CHAT_KEYS, MeetingChatPanel } from './MeetingChatPanel';
export { MeetingImageGroup } from './MeetingImageGroup';
export { renderMeetingBody, renderMeetingReply } from './meetingChatDrawing';
