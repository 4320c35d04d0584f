export { CallWindowDragBar } from './CallWindowDragBar';
export { CallWindowLoader } from './CallWindowLoader';
export { onCallBegins } from './onCallBegins';
export { openCallWindow } from './openCallWindow';
