import { callContact } from '../calls';
import { ContactsScreen as ListOfContacts } from '../people';

export {
  AccountScreen,
  BlockedUsersScreen,
  LanguageSelectScreen,
  MessageTranslationSettingsScreen,
  OriginalVoiceSettingsScreen,
  ReferralsScreen,
  SessionsScreen,
} from '../account';
export { CallHistoryScreen } from '../calls';
export { ChatScreen } from '../chat';
export {
  ActasScreen,
  MeetingChatScreen,
  MeetingComposer,
  MeetingDetailsScreen,
  MeetingLinkScreen,
  MeetingPrejoinScreen,
  MeetingsScreen,
} from '../meetings';
export { GroupCreation, GroupDetails } from '../people';
export { PhoneNumbersScreen } from '../phone';

export const ContactsScreen = () => <ListOfContacts onCall={callContact} />;
