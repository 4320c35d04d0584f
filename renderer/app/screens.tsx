import { callContact } from '../calls';
import { ContactsScreen as ListOfContacts } from '../people';

// Chats
export { ChatScreen } from '../chat';

// People
export {
  GroupCreation,
  GroupDetails,
} from '../people';

export const ContactsScreen = () => <ListOfContacts onCall={callContact} />;

// Account
export {
  AccountScreen,
  BlockedUsersScreen,
  LanguageSelectScreen,
  MessageTranslationSettingsScreen,
  OriginalVoiceSettingsScreen,
  ReferralsScreen,
  SessionsScreen,
} from '../account';
// Calls
export { CallHistoryScreen } from '../calls';
// Meetings
export {
  ActasScreen,
  MeetingChatScreen,
  MeetingComposer,
  MeetingDetailsScreen,
  MeetingLinkScreen,
  MeetingPrejoinScreen,
  MeetingsScreen,
} from '../meetings';

// Phone numbers
export { PhoneNumbersScreen } from '../phone';
