import { lazy, Suspense } from 'react';
import { Navigate, Route, Routes } from 'react-router';
import { AppFrame } from '../frame';
import { SplashScreen } from '../SplashScreen';
import * as screens from '../screens';
import {
  FirstRunProfileScreen,
  ForgotPasswordScreen,
  LoginScreen,
  RegisterScreen,
} from '../signIn';
import { EmptyChatPane } from './EmptyChatPane';
import { ProtectedRoute } from './ProtectedRoute';
import { PublicRoute } from './PublicRoute';
import { SignUpRoute } from './SignUpRoute';
import { VerifyEmailRoute } from './VerifyEmailRoute';

/** Every screen of the main window. A fixed path wins over one with a parameter. */
export function AppRoutes() {
  return (
    <Suspense fallback={<SplashScreen />}>
      <Routes>
        <Route
          path="/verifica"
          element={
            <SignUpRoute>
              <VerifyEmailRoute />
            </SignUpRoute>
          }
        />
        <Route
          path="/bienvenida"
          element={
            <SignUpRoute>
              <FirstRunProfileScreen />
            </SignUpRoute>
          }
        />
        <Route path="/recuperar" element={<ForgotPasswordScreen />} />
        <Route
          path="/login"
          element={
            <PublicRoute>
              <LoginScreen />
            </PublicRoute>
          }
        />
        <Route
          path="/register"
          element={
            <PublicRoute>
              <RegisterScreen />
            </PublicRoute>
          }
        />

        <Route
          path="/"
          element={
            <ProtectedRoute>
              <AppFrame />
            </ProtectedRoute>
          }
        >
          <Route index element={<EmptyChatPane />} />
          <Route path="messages" element={<EmptyChatPane />} />
          <Route path="chat/:conversationId" element={<screens.ChatScreen />} />
          <Route path="new-group" element={<screens.GroupCreation />} />
          <Route path="group/:groupId" element={<screens.GroupDetails />} />
          <Route path="meetings" element={<screens.MeetingsScreen />} />
          <Route path="meetings/new" element={<screens.MeetingComposer />} />
          <Route path="meetings/join" element={<screens.MeetingLinkScreen />} />
          <Route path="meetings/:meetingId" element={<screens.MeetingDetailsScreen />} />
          <Route path="meetings/:meetingId/chat" element={<screens.MeetingChatScreen />} />
          <Route path="meetings/:meetingId/edit" element={<screens.MeetingComposer />} />
          <Route path="meetings/:meetingId/prejoin" element={<screens.MeetingPrejoinScreen />} />
          <Route path="actas" element={<screens.ActasScreen />} />
          <Route path="contacts" element={<screens.ContactsScreen />} />
          <Route path="calls" element={<screens.CallHistoryScreen />} />
          <Route path="phone-numbers" element={<screens.PhoneNumbersScreen />} />
          <Route path="account" element={<screens.AccountScreen />} />
          <Route path="account/referrals" element={<screens.ReferralsScreen />} />
          <Route path="account/blocked" element={<screens.BlockedUsersScreen />} />
          <Route path="account/sessions" element={<screens.SessionsScreen />} />
          <Route path="account/language" element={<screens.LanguageSelectScreen />} />
          <Route
            path="account/translation"
            element={<screens.MessageTranslationSettingsScreen />}
          />
          <Route path="account/original-voice" element={<screens.OriginalVoiceSettingsScreen />} />
        </Route>

        {WHOLE_WINDOW_SCREENS.map(([path, Screen]) => (
          <Route
            key={path}
            path={path}
            element={
              <ProtectedRoute>
                <Screen />
              </ProtectedRoute>
            }
          />
        ))}
        <Route path="*" element={<Navigate to="/" replace />} />
      </Routes>
    </Suspense>
  );
}

/** Without the frame and its sidebar. */
const WHOLE_WINDOW_SCREENS = [
  ['/call', loadedWhenShown('CallScreen')],
  ['/video-call', loadedWhenShown('VideoCallScreen')],
  ['/starting-video-call', loadedWhenShown('StartingVideoCall')],
  ['/incoming-group-call', loadedWhenShown('IncomingGroupCall')],
  ['/starting-group-call', loadedWhenShown('StartingGroupCall')],
  ['/waiting-group-call', loadedWhenShown('WaitingForGroupCall')],
  ['/group-call', loadedWhenShown('GroupCallScreen')],
  ['/meetings/:meetingId/room', loadedWhenShown('MeetingRoomScreen')],
  ['/local-translation', loadedWhenShown('LocalTranslationScreen')],
] as const;

/** What mostly has a window of its own: no start waits for it here. */
function loadedWhenShown(name: keyof typeof import('./wholeWindowScreens')) {
  return lazy(async () => ({ default: (await import('./wholeWindowScreens'))[name] }));
}
