export { defaultCountryFromLocale, searchCountries } from './countries';
export { countryCallingCodes, preferredCountryByCode } from './countryCallingCodes';
export {
  appendDialKey,
  caretForDialCount,
  type Dialled,
  dialCountBefore,
  dialPadKeys,
  holdsMoreThanNumber,
  normalizeDialInput,
  normalizeE164,
  toE164,
} from './dialling';
export { flagEmoji } from './flagEmoji';
export {
  callingCodeOf,
  countryOfNumber,
  formatPhoneNumber,
  groupDigits,
  isE164,
  phoneNumberInText,
  splitE164,
} from './numbers';
export { PhoneNumberText, type PhoneNumberTextProps } from './PhoneNumberText';
export { useCountryNames } from './useCountryNames';
