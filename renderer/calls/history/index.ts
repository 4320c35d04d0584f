export { CallHistoryScreen } from './CallHistoryScreen';
