export {
  type Client,
  createParticipant,
  type Languages,
  type Participant,
  type ServerMessage,
} from './participant';
export {
  createTrack,
  type MediaPacket,
  type PublishedTrack,
  type Receiver,
} from './publishedTrack';
export { createRoom, type Room } from './room';
