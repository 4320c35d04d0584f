import { useTranslation } from 'react-i18next';
import { isolateText } from '../language';
import { classNames } from './classNames';
import './Select.css';

export interface SelectProps<Value extends string> {
  options: readonly { value: Value; label: string; disabled?: boolean }[];
  value: Value;
  onChange: (value: Value) => void;
  /** Its name. A list in a `SettingRow` has the row's. */
  label?: string;
  disabled?: boolean;
  className?: string;
}

/** One of many, in a list that opens. */
export function Select<Value extends string>({
  options,
  value,
  onChange,
  label,
  disabled,
  className,
}: SelectProps<Value>) {
  const isRightToLeft = useTranslation().i18n.dir() === 'rtl';
  return (
    <select
      className={classNames('select', className)}
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value as Value)}
    >
      {options.map((option) => (
        <option key={option.value} value={option.value} disabled={option.disabled}>
          {/* The closed list knows no direction but the page's. */}
          {isRightToLeft ? isolateText(option.label) : option.label}
        </option>
      ))}
    </select>
  );
}
