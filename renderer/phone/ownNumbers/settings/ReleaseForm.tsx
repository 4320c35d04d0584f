/*
 * Asks the person to type the number before the button for giving it back can be pressed. The form
 * keeps only the typed text; the request and its progress belong to the parent.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isolateText } from '../../../core/language';
import { formatPhoneNumber, normalizeE164 } from '../../../core/phoneNumbers';
import { Button, Card, Input } from '../../../core/ui';
import type { PhoneNumber } from '../../api';

interface ReleaseFormProps {
  number: PhoneNumber;
  isReleasing: boolean;
  onRelease: () => void;
}

/** Gives a number back. It can't be undone, so the number is to be typed. */
export function ReleaseForm({ number, isReleasing, onRelease }: ReleaseFormProps) {
  const { t } = useTranslation();
  const [typed, setTyped] = useState('');
  // A number that has no telephone yet is confirmed by its id, such as "7".
  const shown = number.number ? formatPhoneNumber(number.number) : String(number.id);
  // A telephone is compared in its normalized form, so "+33 199 000 037" matches the stored
  // "+33199000037". An id has to match as text, apart from spaces around it.
  const isTyped = number.number ? normalizeE164(typed) === number.number : typed.trim() === shown;
  return (
    <Card heading={t('phoneNumbers.release.title')}>
      <div className="number-release">
        <p>{t('phoneNumbers.release.warning')}</p>
        <Input
          label={t('phoneNumbers.release.typeToConfirm', { number: isolateText(shown) })}
          dir="ltr"
          autoComplete="off"
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
        <Button variant="danger" disabled={!isTyped} isLoading={isReleasing} onClick={onRelease}>
          {t('phoneNumbers.release.button')}
        </Button>
      </div>
    </Card>
  );
}
