import { useTranslation } from 'react-i18next';
import { normalizePasscode } from '../../core/meetings';
import { Input } from '../../core/ui';
import './PasscodeField.css';

interface PasscodeFieldProps {
  value: string;
  onChange(passcode: string): void;
  error?: string | null;
}

/** Passcodes have six capital letters and digits. */
export function PasscodeField({ value, onChange, error }: PasscodeFieldProps) {
  const { t } = useTranslation();
  return (
    <Input
      label={t('meetings.share.passcode')}
      className="meeting-code-input"
      value={value}
      onChange={(event) => onChange(normalizePasscode(event.target.value))}
      error={error}
      placeholder="K7M2QF"
      autoComplete="off"
      spellCheck={false}
      autoFocus
      dir="ltr"
    />
  );
}
