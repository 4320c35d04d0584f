/*
 * Draws one country and number type as a button, with badges for the usual wait and for what the
 * service asks. The account's approvals are first narrowed to this offer; the result decides on
 * the documents badge and feeds the note about earlier approvals, so the two agree.
 */
import { ChevronRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { flagEmoji, useCountryNames } from '../../../core/phoneNumbers';
import { Badge } from '../../../core/ui';
import type { CountryOfferType, NumberApproval } from '../../api';
import { useNumberTypeName } from '../useNumberTypeName';
import { ApprovalNote } from './ApprovalNote';

interface NumberTypeOfferProps {
  country: string;
  type: CountryOfferType;
  /** All that the account has. */
  approvals: readonly NumberApproval[];
  onChoose: () => void;
}

/** A kind of number that can be had, with what it takes. */
export function NumberTypeOffer({ country, type, approvals, onChoose }: NumberTypeOfferProps) {
  const { t } = useTranslation();
  const countryName = useCountryNames();
  const typeName = useNumberTypeName();
  const { needsDocuments, needsLocalAddress, typicalWait } = type;
  // ApprovalNote does no filtering of its own: an approval for another country or type would make
  // it promise something false.
  const own = approvals.filter((one) => one.country === country && one.type === type.type);
  // An approval without an area holds for the whole offer and removes the documents badge. With
  // approvals for Paris only, the badge stays and the note names Paris, since other areas still
  // ask.
  const isApproved = own.some(({ area }) => !area);
  return (
    <button type="button" className="number-offer" onClick={onChoose}>
      <span className="own-numbers-flag">{flagEmoji(country)}</span>
      <span className="number-offer-words">
        <b>{countryName(country)}</b>
        <span>{typeName(type.type)}</span>
        <span className="number-offer-badges">
          {typicalWait === 'minutes' ? (
            <Badge variant="success">{t('phoneNumbers.get.readyInMinutes')}</Badge>
          ) : (
            <Badge variant="warning">{t('phoneNumbers.get.takesDays')}</Badge>
          )}
          {needsDocuments && !isApproved && (
            <Badge variant="warning">{t('phoneNumbers.get.asksDocuments')}</Badge>
          )}
          {needsLocalAddress && <Badge>{t('phoneNumbers.get.asksAddress')}</Badge>}
        </span>
        <ApprovalNote type={type} approvals={own} />
      </span>
      <ChevronRight size={16} />
    </button>
  );
}
