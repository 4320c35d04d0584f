export { UploadingNotice } from './AttachNotice';
export { attachRefusalText } from './attachRefusalText';
export { MeetingChatPanel } from './MeetingChatPanel';
export { MeetingImageGroup } from './MeetingImageGroup';
export { renderMeetingBody, renderMeetingReply } from './meetingChatDrawing';
