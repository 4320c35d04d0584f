import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { formatLocale } from '../helpers';

/** Names countries in the language of the texts; a code that has no name stays. */
export function useCountryNames(): (country: string) => string {
  const { language } = useTranslation().i18n;
  return useMemo(() => {
    const names = new Intl.DisplayNames([formatLocale(language)], { type: 'region' });
    return (country) => {
      try {
        return names.of(country) ?? country;
      } catch {
        return country;
      }
    };
  }, [language]);
}
