export { ScreenShareNotices } from './ScreenShareNotices';
export { type ScreenShare, useScreenShare } from './useScreenShare';
