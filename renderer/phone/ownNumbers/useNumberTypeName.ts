import { useTranslation } from 'react-i18next';

const TYPES = ['local', 'national', 'mobile', 'toll_free'] as const;

/** Names the kinds of numbers, such as "mobile". */
export function useNumberTypeName(): (type: string) => string {
  const { t } = useTranslation();
  return (type) => t(`phoneNumbers.types.${TYPES.find((known) => known === type) ?? 'other'}`);
}
