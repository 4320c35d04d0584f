export { ScreenShareNotices } from './ScreenShareNotices';
export { useScreenShare } from './useScreenShare';
