import { type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import './Segments.css';

export interface SegmentsProps<Value extends string> {
  /** What is chosen here. */
  label: string;
  options: readonly { value: Value; label: ReactNode }[];
  value: Value | undefined;
  onChange: (value: Value) => void;
  /** Takes all the width there is, for many choices in a narrow place. */
  fill?: boolean;
  className?: string;
}

/** A few choices side by side, one of them lifted. The browser moves the choice with the arrows. */
export function Segments<Value extends string>({
  label,
  options,
  value,
  onChange,
  fill,
  className,
}: SegmentsProps<Value>) {
  const group = useId();
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={classNames('segments', fill && 'segments-filling', className)}
    >
      {options.map((option) => (
        <label key={option.value} className="segment">
          <input
            type="radio"
            name={group}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
    </div>
  );
}
