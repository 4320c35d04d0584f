import type { ParseKeys } from 'i18next';
import { useTranslation } from 'react-i18next';
import './PlainPage.css';

/** A screen that has nothing to show but what it is. */
export function PlainPage({ title }: { title: ParseKeys }) {
  const { t } = useTranslation();
  return (
    <div className="plain-page">
      <h1>{t(title)}</h1>
      <p>{t('phoneNumbers.errors.not_found')}</p>
    </div>
  );
}
