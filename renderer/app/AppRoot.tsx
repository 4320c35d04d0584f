import { Suspense, startTransition, useEffect, useState } from 'react';
import { logger } from '../core/log';
import { hydrateSession } from '../core/session';
import { ErrorBoundary } from '../core/ui';
import { SplashScreen } from './SplashScreen';
import { decideWindowKind, readWindowKind, type WindowKind } from './windowKind';
import { preloadRoot, WINDOW_ROOTS } from './windows/roots';

// While the texts are still on their way, and the main process tells which window this is.
preloadRoot(readWindowKind() ?? 'main');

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

  const Root = kind ? WINDOW_ROOTS[kind] : SplashScreen;
  return (
    <ErrorBoundary>
      <Suspense fallback={<SplashScreen />}>
        <Root />
      </Suspense>
    </ErrorBoundary>
  );
}
