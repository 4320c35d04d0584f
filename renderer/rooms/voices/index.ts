export { hasTranslatorTrackFor, isCoveredByTranslator } from './coverage';
export { type Listener, SubscriptionKeeper } from './subscriptionKeeper';
export {
  type AudioChannel,
  channelVolume,
  decideTrackSubscription,
  type SubscriptionDecision,
  type SubscriptionInput,
} from './subscriptionRule';
export { TrackSubscription, type TrackSubscriptionOptions } from './trackSubscription';
export { type CallTracks, type CallTracksOptions, useLiveKitTracks } from './useLiveKitTracks';
export { VoicePlayer } from './voicePlayer';
