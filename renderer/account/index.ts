export { BlockedUsersScreen } from './blockedUsers';
export { hasRecordingsToLose } from './neededFromAbove';
export { ReferralsScreen } from './referrals';
export { SessionsScreen } from './sessions';
export {
  AccountScreen,
  LanguageSelectScreen,
  MessageTranslationSettingsScreen,
  OriginalVoiceSettingsScreen,
} from './settings';
