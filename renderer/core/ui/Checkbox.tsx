import type { ReactNode } from 'react';
import { classNames } from './classNames';
import './Checkbox.css';

export interface CheckboxProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The words beside the box. A link among them leaves the box as it is. */
  children: ReactNode;
  /** Something is wrong with this choice. */
  invalid?: boolean;
  disabled?: boolean;
  className?: string;
}

export function Checkbox({
  checked,
  onChange,
  children,
  invalid,
  disabled,
  className,
}: CheckboxProps) {
  return (
    <label className={classNames('checkbox', invalid && 'checkbox-wrong', className)}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        aria-invalid={invalid}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>{children}</span>
    </label>
  );
}
