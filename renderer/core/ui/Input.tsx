import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from './classNames';
import { IconButton } from './IconButton';
import './Input.css';

export interface InputProps extends ComponentProps<'input'> {
  /** Above the field. A field without it needs an `aria-label`. */
  label?: ReactNode;
  /** A link that helps with this field: at the end of the label's line, and after the field for the keyboard. */
  labelEnd?: ReactNode;
  /** Below the field, until there is an error. */
  help?: ReactNode;
  error?: string | null;
  /** At the start of the field. */
  icon?: ReactNode;
  /** Shows what was typed into a password field. */
  passwordShown?: boolean;
  /** Given, a password field has an eye that calls it. */
  onPasswordShownChange?: (shown: boolean) => void;
}

export function Input({
  label,
  labelEnd,
  help,
  error,
  icon,
  type = 'text',
  passwordShown = false,
  onPasswordShownChange,
  className,
  ...rest
}: InputProps) {
  const { t } = useTranslation();
  const ownId = useId();
  const id = rest.id ?? ownId;
  const note = error || help;
  return (
    <div className="input-field">
      {label && (
        <div className="input-heading">
          <label htmlFor={id}>{label}</label>
        </div>
      )}
      <div className="input-box">
        {icon}
        <input
          dir="auto"
          aria-invalid={error ? true : undefined}
          aria-describedby={note ? `${id}-note` : undefined}
          {...rest}
          id={id}
          type={type === 'password' && passwordShown ? 'text' : type}
          className={classNames('input', className)}
        />
        {onPasswordShownChange && (
          <IconButton
            className="input-eye"
            label={t(passwordShown ? 'common.hidePassword' : 'common.showPassword')}
            disabled={rest.disabled}
            onClick={() => onPasswordShownChange(!passwordShown)}
          >
            {passwordShown ? <EyeOff size={16} /> : <Eye size={16} />}
          </IconButton>
        )}
      </div>
      {note && (
        <p
          id={`${id}-note`}
          className={classNames('input-note', error && 'input-note-error')}
          role={error ? 'alert' : undefined}
        >
          {note}
        </p>
      )}
      {labelEnd && <div className="input-heading input-label-end">{labelEnd}</div>}
    </div>
  );
}
Input.displayName = 'Input';
