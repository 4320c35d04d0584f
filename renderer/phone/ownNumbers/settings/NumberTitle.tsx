/*
 * Draws the flag, the number with its country and type, and the status badge, for use inside a row
 * of the list or the settings screen.
 */
import { useTranslation } from 'react-i18next';
import { flagEmoji, PhoneNumberText, useCountryNames } from '../../../core/phoneNumbers';
import type { PhoneNumber } from '../../api';
import { normalizeNumberStatus } from '../numberStatus';
import { useNumberTypeName } from '../useNumberTypeName';
import { NumberStatusBadge } from './NumberStatusBadge';

/** A number with its country, its kind and how it stands. */
export function NumberTitle({
  number: { number, country, type, status },
}: {
  /**
   * The pattern above takes the object apart, so in the body `number` is the telephone itself, and
   * a text takes its place where there is none.
   */
  number: PhoneNumber;
}) {
  const { t } = useTranslation();
  const countryName = useCountryNames();
  const typeName = useNumberTypeName();
  // A fragment, so that the three parts become direct children of the caller's .my-number element,
  // which is a button in the list and a div in the settings.
  return (
    <>
      <span className="own-numbers-flag">{flagEmoji(country)}</span>
      <span className="number-title">
        <b>
          {number ? (
            <PhoneNumberText e164={number} flag={false} />
          ) : (
            t('phoneNumbers.list.notAssigned')
          )}
        </b>
        <span>{`${countryName(country)} · ${typeName(type)}`}</span>
      </span>
      <NumberStatusBadge status={normalizeNumberStatus(status)} />
    </>
  );
}
