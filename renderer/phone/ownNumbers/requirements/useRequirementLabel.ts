import { useTranslation } from 'react-i18next';

const LABELS = [
  'contact_info',
  'id_or_company_registration',
  'tax_id',
  'address_in_area',
  'proof_of_address',
] as const;

/** Names what is asked for by its code, where the service gives no name. */
export function useRequirementLabel(): (code: string) => string {
  const { t } = useTranslation();
  return (code) =>
    t(`phoneNumbers.req.labels.${LABELS.find((known) => known === code) ?? 'generic'}`);
}
