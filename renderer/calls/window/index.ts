export { CallWindowDragBar } from './CallWindowDragBar';
export { CallWindowLoader, LoadingPage } from './CallWindowLoader';
export { openCallWindow } from './openCallWindow';
