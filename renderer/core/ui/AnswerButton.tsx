import { Button, type ButtonProps } from './Button';
import { classNames } from './classNames';
import './AnswerButton.css';

export interface AnswerButtonProps extends ButtonProps {
  label: string;
  /** For what matters less than to accept or to decline. */
  isSmall?: boolean;
}

/** A large round button with its words below. */
export function AnswerButton({ label, isSmall, className, ...rest }: AnswerButtonProps) {
  return (
    <div className="answer">
      <Button
        className={classNames('answer-button', isSmall && 'answer-button-small', className)}
        aria-label={label}
        title={label}
        {...rest}
      />
      <span aria-hidden>{label}</span>
    </div>
  );
}
