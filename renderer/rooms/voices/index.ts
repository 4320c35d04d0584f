export { type Listener, SubscriptionKeeper } from './subscriptionKeeper';
export { TrackSubscription } from './trackSubscription';
export { useLiveKitTracks } from './useLiveKitTracks';
export { VoicePlayer } from './voicePlayer';
