export { CallAvatar, type CallAvatarProps } from './CallAvatar';
export { CallControls, type CallControlsProps } from './CallControls';
export { CallHeader, type CallHeaderProps, showLanguagePair } from './CallHeader';
export { CallStatus, type CallStatusProps } from './CallStatus';
export { ConnectionQualityBadge } from './ConnectionQualityBadge';
export { formatCallDuration } from './formatCallDuration';
export { SpeakingIndicator } from './SpeakingIndicator';
export { SubtitleOverlay } from './SubtitleOverlay';
export { VolumeControls } from './VolumeControls';
