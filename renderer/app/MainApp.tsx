import { useEffect } from 'react';
import { HashRouter } from 'react-router';
import { IncomingCallHandler } from '../calls';
import { AppConfigProvider } from '../core/configuration';
import { AuthStore } from '../core/session';
import { ErrorBoundary, ThemeProvider } from '../core/ui';
import { sweepExpiredEntries } from '../rooms';
import { NoticeToast } from './NoticeToast';
import { AppRoutes } from './routes';
import {
  useBadge,
  useConnectionCare,
  useConversationListStorageSync,
  useMainWindowStartup,
  useSessionEvents,
  useSyncAlReconectar,
} from './startup';

/** The root of the main window. */
export function MainApp() {
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  useMainWindowStartup();
  useSessionEvents();
  useConnectionCare(isAuthenticated);
  useSyncAlReconectar(isAuthenticated);
  useConversationListStorageSync();
  useBadge();
  useEffect(sweepExpiredEntries, []);

  return (
    <ErrorBoundary>
      <ThemeProvider>
        <AppConfigProvider>
          <NoticeToast />
          <HashRouter>
            {isAuthenticated && <IncomingCallHandler />}
            <AppRoutes />
          </HashRouter>
        </AppConfigProvider>
      </ThemeProvider>
    </ErrorBoundary>
  );
}
