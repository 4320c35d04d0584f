export {
  decodeDataPacket,
  encodeDataPacket,
  LANGUAGE_TOPIC,
  TRANSCRIPT_TOPIC,
} from './dataPackets';
export {
  botSourceIdentity,
  hasTranslatorBot,
  hasTrustedServicePrefix,
  isServiceParticipant,
  isTranslatorBot,
  isTranslatorTrack,
  isTrustedServiceSender,
} from './identities';
