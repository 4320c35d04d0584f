export { tellOfNumbers } from './ownNumbers';
export { PhoneNumbersScreen } from './PhoneNumbersScreen';
