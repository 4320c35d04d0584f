export { MeetingDetailsScreen } from './MeetingDetailsScreen';
