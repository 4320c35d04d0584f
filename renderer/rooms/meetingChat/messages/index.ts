export { AdjuntoDeChat, type AdjuntoDeChatProps } from './AdjuntoDeChat';
export { MeetingChatItemBody } from './MeetingChatItemBody';
export { meetingMessageToRecord } from './meetingMessageToRecord';
