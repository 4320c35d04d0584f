import { type CSSProperties, useId } from 'react';
import './Slider.css';

export interface SliderProps {
  label: string;
  /** 0 to 100. */
  percent: number;
  onChange: (percent: number) => void;
  disabled?: boolean;
}

/** A volume, with its name before it and its percentage after it. */
export function Slider({ label, percent, onChange, disabled }: SliderProps) {
  const id = useId();
  return (
    <div className="slider">
      <label htmlFor={id}>{label}</label>
      <input
        id={id}
        type="range"
        value={percent}
        disabled={disabled}
        aria-valuetext={`${percent}%`}
        style={{ '--slider-fill': `${percent}%` } as CSSProperties}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <output htmlFor={id}>{percent}%</output>
    </div>
  );
}
