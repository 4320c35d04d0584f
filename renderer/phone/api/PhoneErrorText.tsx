import { useTranslation } from 'react-i18next';
import type { PhoneCallErrorCode, PhoneErrorCode } from './phoneErrors';

interface PhoneErrorTextProps {
  code: PhoneErrorCode | PhoneCallErrorCode | null | undefined;
}

export function PhoneErrorText({ code }: PhoneErrorTextProps) {
  const { t } = useTranslation();
  if (!code) return null;
  return (
    <p className="phone-error" role="alert">
      {t(`phoneNumbers.errors.${code}`)}
    </p>
  );
}
