/*
 * Spells out the status of a number, with its reason and a button where the status calls for an
 * action.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import type { PhoneNumber } from '../../api';
import { normalizeNumberStatus, numberReasonCode, numberStatusAction } from '../numberStatus';

interface NumberProgressProps {
  number: PhoneNumber;
  /** Leaves out what goes without saying in a list. */
  isShort?: boolean;
  onCorrect: () => void;
}

/** How a number stands, why, and what the person can do about it. */
export function NumberProgress({ number, isShort = false, onCorrect }: NumberProgressProps) {
  const { t } = useTranslation();
  const status = normalizeNumberStatus(number.status);
  const action = numberStatusAction(status);
  const reason = numberReasonCode(number.reason);
  // In a list, a suspended number with a reason shows its status alone, while a declined one shows
  // both. Outside a list, a reason is shown with whatever status it comes.
  const isReasonShown = reason && (!isShort || status === 'declined' || status === 'failed');
  // An active number takes no room in a list, but its own screen still states the status.
  if (isShort && status === 'active') return null;
  return (
    <div className="number-status">
      <p>
        {t(`phoneNumbers.status.${status}`)}
        {isReasonShown && ` ${t(`phoneNumbers.reason.${reason}`)}`}
      </p>
      {action && (
        <Button variant="outline" size="sm" onClick={onCorrect}>
          {t(`phoneNumbers.action.${action}`)}
        </Button>
      )}
    </div>
  );
}
