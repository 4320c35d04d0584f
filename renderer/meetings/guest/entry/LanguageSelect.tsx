import { ALL_LANGUAGES } from '../../../core/constants';
import { Select } from '../../../core/ui';
import { offeredLanguageCodes } from './guestLanguages';

interface LanguageSelectProps {
  label: string;
  hint: string;
  value: string;
  onChange(code: string): void;
  /** Codes; none allows all. */
  allowed: readonly string[];
  catalogue: readonly string[];
}

export function LanguageSelect(props: LanguageSelectProps) {
  const { label, hint, value, onChange, allowed, catalogue } = props;
  const offered = offeredLanguageCodes(allowed, catalogue);
  const options = ALL_LANGUAGES.filter(({ code }) => offered.includes(code)).map(
    ({ code, name }) => ({ value: code, label: name }),
  );
  return (
    <div className="guest-language">
      <span>{label}</span>
      <Select label={label} options={options} value={value} onChange={onChange} />
      <p>{hint}</p>
    </div>
  );
}
