import { useTranslation } from 'react-i18next';
import { isolateText } from '../../../core/language';
import type { CountryOfferType, NumberApproval } from '../../api';

interface ApprovalNoteProps {
  type: CountryOfferType;
  /** Those for this country and type. */
  approvals: readonly NumberApproval[];
}

/** Tells who was approved before that the papers need not be sent again. */
export function ApprovalNote({ type, approvals }: ApprovalNoteProps) {
  const { t } = useTranslation();
  if (!type.needsDocuments || approvals.length === 0) return null;
  if (approvals.some(({ area }) => !area)) {
    return <span className="number-offer-note">{t('phoneNumbers.get.approved')}</span>;
  }
  const area = approvals.map((approval) => isolateText(approval.area ?? '')).join(', ');
  return (
    <span className="number-offer-note">
      {t('phoneNumbers.get.approvedIn', { area })} {t('phoneNumbers.get.otherAreasAsk')}
    </span>
  );
}
