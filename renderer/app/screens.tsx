import { PlainPage } from './PlainPage';

// Chats
export const ChatScreen = () => <PlainPage title="tabs.messages" />;

// People and account
export {
  AccountScreen,
  LanguageSelectScreen,
  MessageTranslationSettingsScreen,
  OriginalVoiceSettingsScreen,
} from '../people';
export const GroupCreation = () => <PlainPage title="groups.create.title" />;
export const GroupDetails = () => <PlainPage title="groupDetails.title" />;
export const ContactsScreen = () => <PlainPage title="tabs.contacts" />;
export const ReferralsScreen = () => <PlainPage title="referrals.title" />;
export const BlockedUsersScreen = () => <PlainPage title="bloqueos.title" />;
export const SessionsScreen = () => <PlainPage title="sesiones.title" />;

// Meetings
export const MeetingsScreen = () => <PlainPage title="tabs.meetings" />;
export const MeetingComposer = () => <PlainPage title="meetings.composer.newTitle" />;
export const MeetingDetailsScreen = () => <PlainPage title="tabs.meetings" />;
export const ActasScreen = () => <PlainPage title="tabs.actas" />;
export const MeetingChatScreen = () => <PlainPage title="meetings.archive.title" />;
export const MeetingPrejoinScreen = () => <PlainPage title="tabs.meetings" />;
export const MeetingLinkScreen = () => <PlainPage title="meetings.joinByCode.title" />;
export const MeetingRoomScreen = () => <PlainPage title="tabs.meetings" />;
export const MeetingWindowRoot = () => <PlainPage title="tabs.meetings" />;

// Calls
export const CallHistoryScreen = () => <PlainPage title="tabs.calls" />;
export const CallScreen = () => <PlainPage title="tabs.calls" />;
export const VideoCallScreen = () => <PlainPage title="tabs.calls" />;
export const IncomingVideoCall = () => <PlainPage title="tabs.calls" />;
export const StartingVideoCall = () => <PlainPage title="tabs.calls" />;
export const IncomingGroupCall = () => <PlainPage title="tabs.calls" />;
export const StartingGroupCall = () => <PlainPage title="tabs.calls" />;
export const WaitingForGroupCall = () => <PlainPage title="tabs.calls" />;
export const GroupCallScreen = () => <PlainPage title="tabs.calls" />;
export const CallWindowApp = () => <PlainPage title="tabs.calls" />;
export const LocalTranslationScreen = () => <PlainPage title="tabs.localTranslation" />;

// Phone numbers
export const PhoneNumbersScreen = () => <PlainPage title="tabs.phoneNumbers" />;
