export { CallWindowDragBar } from './CallWindowDragBar';
export { CallWindowLoader } from './CallWindowLoader';
export { openCallWindow } from './openCallWindow';
