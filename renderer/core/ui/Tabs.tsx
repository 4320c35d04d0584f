import { type KeyboardEvent, type ReactNode, useRef } from 'react';
import { moveFocus } from './arrowKeys';
import { classNames } from './classNames';
import './Segments.css';

export interface TabsProps<Value extends string> {
  /** What is chosen here. */
  label: string;
  options: readonly { value: Value; label: ReactNode }[];
  value: Value;
  onChange: (value: Value) => void;
  /** Id of the element that shows what is chosen. */
  panelId: string;
  /** While what is shown must stay. */
  disabled?: boolean;
  className?: string;
}

/** Looks like `Segments`, for what decides what is shown below. */
export function Tabs<Value extends string>(props: TabsProps<Value>) {
  const { label, options, value, onChange, panelId, disabled, className } = props;
  const list = useRef<HTMLDivElement>(null);
  const chooseWithArrows = (event: KeyboardEvent) => {
    moveFocus(event, [...(list.current?.querySelectorAll('button') ?? [])])?.click();
  };
  return (
    <div
      ref={list}
      role="tablist"
      aria-label={label}
      className={classNames('segments segments-filling', className)}
      onKeyDown={chooseWithArrows}
    >
      {options.map((option) => {
        const isChosen = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            role="tab"
            aria-selected={isChosen}
            aria-controls={panelId}
            tabIndex={isChosen ? 0 : -1}
            disabled={disabled}
            className="segment"
            onClick={() => onChange(option.value)}
          >
            {option.label}
          </button>
        );
      })}
    </div>
  );
}
