export {
  decodeDataPacket,
  encodeDataPacket,
  LANGUAGE_TOPIC,
  TRANSCRIPT_TOPIC,
} from './dataPackets';
export {
  botSourceIdentity,
  hasTranslatorBot,
  isServiceParticipant,
  isTranslatorBot,
  isTranslatorTrack,
  isTrustedServiceSender,
} from './identities';
