export type { NativeWindow, NativeWindowEvents } from './nativeWindow';
export { createWindowSystem, type WindowSystem } from './windowSystem';
