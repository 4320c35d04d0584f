export { CallWindowDragBar } from './CallWindowDragBar';
export { CallWindowLoader, LoadingPage } from './CallWindowLoader';
export { onCallBegins } from './onCallBegins';
export { openCallWindow } from './openCallWindow';
