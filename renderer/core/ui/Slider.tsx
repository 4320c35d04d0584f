import { type CSSProperties, useId } from 'react';
import { useTouchedValue } from './useTouchedValue';
import './Slider.css';

export interface SliderProps {
  label: string;
  /** For one that stands below what it belongs to. */
  isLabelHidden?: boolean;
  percent: number;
  /** 0 and 100 unless told. */
  min?: number;
  max?: number;
  onChange: (percent: number) => void;
  disabled?: boolean;
  /** The percentage as the language writes it. */
  valueText?: string;
}

/** A volume, with its name before it and its percentage after it. */
export function Slider(props: SliderProps) {
  const { label, isLabelHidden = false, percent, min = 0, max = 100, onChange, disabled } = props;
  const id = useId();
  const touched = useTouchedValue(percent, onChange);
  const position = Math.min(max, Math.max(min, percent));
  const fill = ((position - min) / (max - min)) * 100;
  const words = props.valueText ?? `${Math.round(percent)}%`;
  return (
    <div className="slider">
      {!isLabelHidden && <label htmlFor={id}>{label}</label>}
      <input
        id={id}
        type="range"
        min={min}
        max={max}
        value={position}
        disabled={disabled}
        aria-label={isLabelHidden ? label : undefined}
        aria-valuetext={words}
        style={{ '--slider-fill': `${fill}%` } as CSSProperties}
        {...touched}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <output htmlFor={id}>{words}</output>
    </div>
  );
}
