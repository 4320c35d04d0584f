import { type ComponentProps, type ReactNode, useId } from 'react';
import { classNames } from './classNames';
import './Input.css';
import './TextArea.css';

export interface TextAreaProps extends ComponentProps<'textarea'> {
  /** Above the field. A field without it needs an `aria-label`. */
  label?: ReactNode;
}

/** An `Input` with several lines. */
export function TextArea({ label, className, ...rest }: TextAreaProps) {
  const ownId = useId();
  const id = rest.id ?? ownId;
  return (
    <div className="input-field">
      {label && (
        <div className="input-heading">
          <label htmlFor={id}>{label}</label>
        </div>
      )}
      <textarea
        dir="auto"
        rows={3}
        {...rest}
        id={id}
        className={classNames('input text-area', className)}
      />
    </div>
  );
}
