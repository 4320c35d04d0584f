import { type ComponentType, lazy, Suspense, startTransition, useEffect, useState } from 'react';
import { logger } from '../core/log';
import { hydrateSession } from '../core/session';
import { MainApp } from './MainApp';
import { SplashScreen } from './SplashScreen';
import { decideWindowKind, type WindowKind } from './windowKind';
import { LocalTranslationWindowRoot } from './windows/LocalTranslationWindowRoot';
import { MeetingWindow } from './windows/MeetingWindow';
import { ParticipantWindowLoader } from './windows/ParticipantWindowLoader';

/** Windows of their own begin without what only the main window needs. */
const CallWindow = lazy(async () => ({
  default: (await import('./windows/CallWindow')).CallWindow,
}));

const ROOTS: Record<WindowKind, ComponentType> = {
  main: MainApp,
  call: CallWindow,
  meeting: MeetingWindow,
  participant1: ParticipantWindowLoader,
  participant2: ParticipantWindowLoader,
  localTranslation: LocalTranslationWindowRoot,
};

/** One for each page, however often the root is drawn. */
let decision: Promise<WindowKind> | undefined;

/** Gives the window back its session, and finds out which window it is. */
export function AppRoot() {
  const [kind, setKind] = useState<WindowKind>();

  useEffect(() => {
    hydrateSession().catch((error) => {
      logger.general.warn('[App] No se pudo hidratar la sesión guardada:', error);
    });
    decision ??= decideWindowKind();
    // A transition, so that the splash stays until the window's own code is there.
    void decision.then((decided) => startTransition(() => setKind(decided)));
  }, []);

  const Root = kind ? ROOTS[kind] : SplashScreen;
  return (
    <Suspense fallback={<SplashScreen />}>
      <Root />
    </Suspense>
  );
}
