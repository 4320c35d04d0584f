export { onCallGoesOnElsewhere, tellCallGoesOnElsewhere } from './callElsewhere';
export {
  type CallData,
  type CallPhase,
  type CallRequest,
  type CallState,
  type CallSubtitle,
  type ConnectionQuality,
  isSameSession,
  NO_CALL,
} from './callState';
export { callStore } from './callStore';
export { otherPersonOf } from './ending';
export { isCalling, isInNewCall } from './placing';
export { endedText, outlives, resolveTranslationFlag } from './rules';
export { SUBTITLE_SHOWN_MS, toSubtitle } from './subtitles';
