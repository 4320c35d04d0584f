import { useEffect } from 'react';
import { IncomingCallHandler } from '../calls';
import { takeOverDrafts } from '../chat';
import { AuthStore } from '../core/session';
import { sweepExpiredEntries } from '../core/sweepExpiredEntries';
import { NoticeToast } from '../core/ui';
import { handInNeeds } from './handInNeeds';
import {
  DeepLinkListener,
  MeetingRemindersListener,
  NotificationHandler,
  TrayTextsSync,
  useCallsElsewhere,
  useNotificationPermission,
} from './listeners';
import { AccountRouter, AppRoutes } from './routes';
import {
  useBadge,
  useConnectionCare,
  useConversationListStorageSync,
  useMainWindowStartup,
  useNoticesOfUnread,
  useSessionEvents,
  useSyncAlReconectar,
} from './startup';
import { UpdateNotification } from './updates';
import { WindowProviders } from './windows/WindowProviders';

handInNeeds();

/** The root of the main window. */
export function MainApp() {
  const isAuthenticated = AuthStore((state) => state.isAuthenticated);
  useMainWindowStartup();
  useSessionEvents();
  useConnectionCare(isAuthenticated);
  useSyncAlReconectar(isAuthenticated);
  useConversationListStorageSync();
  useBadge();
  useNoticesOfUnread();
  useCallsElsewhere(isAuthenticated);
  useNotificationPermission();
  useEffect(() => void sweepExpiredEntries(), []);
  useEffect(takeOverDrafts, []);

  return (
    <WindowProviders>
      <UpdateNotification />
      <NoticeToast />
      <AccountRouter>
        <DeepLinkListener />
        <TrayTextsSync />
        <MeetingRemindersListener enabled={isAuthenticated} />
        {isAuthenticated && <IncomingCallHandler />}
        {isAuthenticated && <NotificationHandler />}
        <AppRoutes />
      </AccountRouter>
    </WindowProviders>
  );
}
