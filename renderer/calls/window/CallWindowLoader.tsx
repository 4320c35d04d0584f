import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { useConversation } from '../../core/sound';
import { Button, Spinner, useLastingEffect } from '../../core/ui';
import { callStore } from '../oneToOne/callStore';
import { CLOSE_AFTER_END_MS } from '../oneToOne/closeOrNavigate';
import { useEndWithPage } from '../oneToOne/useEndWithPage';
import { CallWindowDragBar } from './CallWindowDragBar';
import { callRouteOf } from './callRouteOf';
import { seedCallStore } from './seedCallStore';
import './CallWindowLoader.css';

type Problem =
  'call.noCallData' | 'call.errors.couldNotStart' | 'call.unsupportedType' | 'errors.unauthorized';

/** Fetches the call that the window was opened for, and goes on to its screen. */
export function CallWindowLoader() {
  const navigate = useNavigate();
  const [problem, setProblem] = useState<Problem | null>(null);
  useConversation('call', problem === null, closeWindow);
  useEndWithPage();
  useCloseAfterEnd();

  const load = async (): Promise<Problem | null> => {
    const [isSignedIn, record] = await Promise.all([
      AuthStore.getState().validateSession(),
      desktopApi.callWindow.getData(),
    ]);
    if (!isSignedIn) return 'errors.unauthorized';
    if (!record) return 'call.noCallData';
    const route = callRouteOf(record);
    if (!route) return 'call.unsupportedType';
    if (record.type === 'audio') {
      seedCallStore(record);
      // The answer may have come while the window was still opening.
      void callStore.getState().catchUp();
    }
    navigate(route.path, { state: route.state, replace: true });
    return null;
  };
  useLastingEffect(() => {
    load().then(setProblem, (error) => {
      logger.call.error('[CallWindow] No se pudo cargar la llamada:', error);
      setProblem('call.errors.couldNotStart');
    });
    return undefined;
  });

  return problem ? <ProblemPage problem={problem} /> : <LoadingPage />;
}

function LoadingPage() {
  return (
    <CallWindowPage>
      <Spinner size={48} />
    </CallWindowPage>
  );
}

function ProblemPage({ problem }: { problem: Problem }) {
  const { t } = useTranslation();
  return (
    <CallWindowPage>
      <p role="alert">{t(problem)}</p>
      <Button variant="outline" onClick={closeWindow}>
        {t('common.close')}
      </Button>
    </CallWindowPage>
  );
}

function CallWindowPage({ children }: { children: ReactNode }) {
  return (
    <main className="call-window-page stage">
      <CallWindowDragBar />
      {children}
    </main>
  );
}

/** The call may end before it has a screen. */
function useCloseAfterEnd(): void {
  const callState = callStore((state) => state.callState);
  const isOver = callState === 'ended' || callState === 'error';
  const [mustClose, setMustClose] = useState(false);
  // The store forgets the call sooner than the window closes.
  if (isOver && !mustClose) setMustClose(true);
  useEffect(() => {
    if (!mustClose) return;
    const timer = setTimeout(() => {
      callStore.getState().resetCall();
      closeWindow();
    }, CLOSE_AFTER_END_MS);
    return () => clearTimeout(timer);
  }, [mustClose]);
}

function closeWindow(): void {
  desktopApi.callWindow.close().catch((error) => {
    logger.call.error('[CallWindow] No se pudo cerrar la ventana:', error);
  });
}
