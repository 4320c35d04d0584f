export { GroupCallScreen } from './GroupCallScreen';
