import { useTranslation } from 'react-i18next';

/** The name of a field that may stay empty. */
export function OptionalLabel({ children }: { children: string }) {
  const { t } = useTranslation();
  return (
    <>
      {children} <span className="composer-optional">({t('common.optional')})</span>
    </>
  );
}
