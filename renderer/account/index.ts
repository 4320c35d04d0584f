export { BlockedUsersScreen } from './blockedUsers';
export { ReferralsScreen } from './referrals';
export { SessionsScreen } from './sessions';
export {
  AccountScreen,
  LanguageSelectScreen,
  MessageTranslationSettingsScreen,
  OriginalVoiceSettingsScreen,
} from './settings';
