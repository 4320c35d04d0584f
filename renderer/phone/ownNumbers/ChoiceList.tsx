import { type ReactNode, useId } from 'react';
import { Card } from '../../core/ui';
import './ChoiceList.css';

interface ChoiceListProps<Value extends string> {
  /** What is chosen here. */
  label: string;
  options: readonly {
    value: Value;
    label: ReactNode;
    hint?: string;
    /** At the end of the row. */
    end?: string | null;
  }[];
  value: Value | null;
  onChange: (value: Value) => void;
}

/** One of a few, in rows of a card that have room for words. */
export function ChoiceList<Value extends string>(props: ChoiceListProps<Value>) {
  const { label, options, value, onChange } = props;
  const group = useId();
  return (
    <div role="radiogroup" aria-label={label}>
      <Card>
        {options.map((option) => (
          <label key={option.value} className="choice">
            <input
              type="radio"
              name={group}
              checked={option.value === value}
              onChange={() => onChange(option.value)}
            />
            <span className="choice-words">
              <b>{option.label}</b>
              {option.hint && <small>{option.hint}</small>}
            </span>
            {option.end && <span dir="auto">{option.end}</span>}
          </label>
        ))}
      </Card>
    </div>
  );
}
