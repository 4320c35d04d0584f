export { connectToDisplay, type XConnection } from './connection';
export { WindowLost, type WindowMarks } from './expectWindow';
export type { NativeWindow, NativeWindowEvents } from './nativeWindow';
export { readWindowState } from './windowState';
export { createWindowSystem, type WindowSystem } from './windowSystem';
