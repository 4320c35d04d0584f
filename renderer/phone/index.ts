export { PhoneNumbersScreen } from './PhoneNumbersScreen';
