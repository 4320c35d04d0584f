import { flagEmoji } from './flagEmoji';
import { countryOfNumber, formatPhoneNumber } from './numbers';

export interface PhoneNumberTextProps {
  /** Such as "+34612345678". */
  e164: string;
  /** Only for the flag, where several countries share a calling code. */
  country?: string;
  flag?: boolean;
}

export function PhoneNumberText({ e164, country, flag = true }: PhoneNumberTextProps) {
  const shownCountry = flag ? (country ?? countryOfNumber(e164)) : null;
  return (
    <span dir="ltr">
      {shownCountry && `${flagEmoji(shownCountry)} `}
      {formatPhoneNumber(e164)}
    </span>
  );
}
