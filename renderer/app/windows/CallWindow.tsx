import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { MemoryRouter, Navigate, Route, Routes, useLocation } from 'react-router';
import {
  CallScreen,
  CallWindowDragBar,
  CallWindowLoader,
  callStore,
  GroupCallScreen,
  StartingVideoCall,
  VideoCallScreen,
} from '../../calls';
import { logger } from '../../core/log';
import { onDeadLines } from '../../core/onDeadLines';
import { callSocketService, messagingSocketService, reopenLines } from '../../core/sockets';
import { NoticeToast } from '../../core/ui';
import { preloadRoomClient } from '../../rooms';
import { reportRenderError } from './reportRenderError';
import { useWindowTitle } from './useWindowTitle';
import { WindowProviders } from './WindowProviders';

// Already while the texts are on their way: the room is joined as soon as the window is drawn.
preloadRoomClient();

const CALL_SCREENS = [
  ['/call', CallScreen],
  ['/video-call', VideoCallScreen],
  ['/starting-video-call', StartingVideoCall],
  ['/group-call', GroupCallScreen],
] as const;

/** Who looks at a face reads late. */
const VIDEO_CALL_NOTICE_MS = 20_000;

/** The root of the window in which a call runs. Loaded anew, it begins with its first page. */
export function CallWindow() {
  const { t } = useTranslation();
  useWindowTitle(t('call.inCall'));
  useEffect(startCallWindow, []);
  useEffect(() => onDeadLines(() => reopenLines(callSocketService, messagingSocketService)), []);
  return (
    <WindowProviders onError={reportRenderError}>
      <MemoryRouter>
        <CallNotices />
        <Routes>
          <Route path="/" element={<CallWindowLoader />} />
          {CALL_SCREENS.map(([path, Screen]) => (
            <Route
              key={path}
              path={path}
              element={
                <>
                  <CallWindowDragBar />
                  <Screen />
                </>
              }
            />
          ))}
          <Route path="*" element={<Navigate to="/" replace />} />
        </Routes>
      </MemoryRouter>
    </WindowProviders>
  );
}

function CallNotices() {
  const isVideoCall = useLocation().pathname === '/video-call';
  return <NoticeToast duration={isVideoCall ? VIDEO_CALL_NOTICE_MS : undefined} />;
}

/** Nothing waits for the connections: each says by itself once it stands. */
function startCallWindow(): () => void {
  const removeListeners = callStore.getState().setupSocketListeners({ rings: false });
  void callSocketService.connect();
  messagingSocketService.connect().catch((error) => {
    logger.call.error('[CallWindow] La ventana sigue sin la mensajería:', error);
  });
  return removeListeners;
}
