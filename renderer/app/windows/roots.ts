import { type ComponentType, lazy } from 'react';
import type { WindowKind } from '../windowKind';

/** The code of each kind of window; what only one kind needs, no other one loads. */
const loaders: Record<WindowKind, () => Promise<ComponentType>> = {
  main: async () => (await import('../MainApp')).MainApp,
  call: async () => (await import('./CallWindow')).CallWindow,
  meeting: async () => (await import('./MeetingWindow')).MeetingWindow,
  participant1: loadParticipantWindow,
  participant2: loadParticipantWindow,
  localTranslation: async () =>
    (await import('./LocalTranslationWindowRoot')).LocalTranslationWindowRoot,
};

export const WINDOW_ROOTS: Record<WindowKind, ComponentType> = {
  main: rootOf('main'),
  call: rootOf('call'),
  meeting: rootOf('meeting'),
  participant1: rootOf('participant1'),
  participant2: rootOf('participant2'),
  localTranslation: rootOf('localTranslation'),
};

/** Begins to load a window's code before it is drawn. A failure shows when it is. */
export function preloadRoot(kind: WindowKind): void {
  loaders[kind]().catch(() => {});
}

function rootOf(kind: WindowKind): ComponentType {
  return lazy(async () => ({ default: await loaders[kind]() }));
}

async function loadParticipantWindow(): Promise<ComponentType> {
  return (await import('./ParticipantWindowLoader')).ParticipantWindowLoader;
}
