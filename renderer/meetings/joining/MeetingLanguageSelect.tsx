import { useOfferedLanguages } from '../../core/configuration';
import { Select } from '../../core/ui';
import './MeetingLanguageSelect.css';

interface MeetingLanguageSelectProps {
  label: string;
  hint: string;
  value: string;
  onChange(code: string): void;
  /** Narrows the list to these codes. */
  options?: readonly string[];
}

export function MeetingLanguageSelect(props: MeetingLanguageSelectProps) {
  const { label, hint, value, onChange, options } = props;
  const languages = useOfferedLanguages()
    .filter(({ code }) => options?.includes(code) ?? true)
    .map(({ code, name }) => ({ value: code, label: name }));
  return (
    <div className="meeting-language">
      <span>{label}</span>
      <Select label={label} options={languages} value={value} onChange={onChange} />
      <p>{hint}</p>
    </div>
  );
}
