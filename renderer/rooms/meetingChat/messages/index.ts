export { AdjuntoDeChat } from './AdjuntoDeChat';
export { MeetingChatItemBody } from './MeetingChatItemBody';
export { meetingMessageToRecord } from './meetingMessageToRecord';
