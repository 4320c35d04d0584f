export type { NativeWindow, NativeWindowEvents, WindowSystem } from './windowSystem';
