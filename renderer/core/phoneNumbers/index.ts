export { countryCallingCodes, preferredCountryByCode } from './countryCallingCodes';
export { flagEmoji } from './flagEmoji';
export {
  callingCodeOf,
  countryOfNumber,
  formatPhoneNumber,
  groupDigits,
  isE164,
  splitE164,
} from './numbers';
export { PhoneNumberText, type PhoneNumberTextProps } from './PhoneNumberText';
