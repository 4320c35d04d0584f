import { useTranslation } from 'react-i18next';
import { useCountryNames } from '../../../core/phoneNumbers';
import { Input } from '../../../core/ui';
import { type Address, addressFromArea } from './addresses';
import type { RequirementInputProps } from './RequirementTextField';
import { ADDRESS_PARTS } from './requirementRules';

interface RequirementAddressFieldProps extends RequirementInputProps {
  /** The number's. */
  area: string;
  country: string;
  lockedParts: readonly (keyof Address)[];
}

export function RequirementAddressField(props: RequirementAddressFieldProps) {
  const { t } = useTranslation();
  const countryName = useCountryNames();
  const { field, answer, onChange, area, country, lockedParts } = props;
  const given = answer && typeof answer === 'object' ? answer : {};
  const address = { ...addressFromArea(field.sameAreaAsNumber ? area : '', country), ...given };
  return (
    <>
      <div className="requirement-address">
        {ADDRESS_PARTS.map((part) => (
          <Input
            key={part}
            label={t(`phoneNumbers.req.address.${part}`)}
            autoComplete="off"
            readOnly={lockedParts.includes(part)}
            value={part === 'country' ? countryName(address.country) : address[part]}
            onChange={(event) => onChange({ ...address, [part]: event.target.value })}
          />
        ))}
      </div>
      {lockedParts.length > 1 && (
        <p className="requirement-hint">{t('phoneNumbers.req.sameArea')}</p>
      )}
    </>
  );
}
