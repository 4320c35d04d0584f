export {
  MediaPreview,
  type MediaPreviewProps,
  MediaToggleButton,
  type MediaToggleButtonProps,
} from './MediaPreview';
export { type MediaChoice, type MediaPreviewState, useMediaPreview } from './useMediaPreview';
