export {
  MediaPreview,
  type MediaPreviewProps,
  MediaToggleButton,
  type MediaToggleButtonProps,
} from './MediaPreview';
export { type MediaPreviewState, useMediaPreview } from './useMediaPreview';
