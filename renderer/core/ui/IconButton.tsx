import { Button, type ButtonProps } from './Button';
import { classNames } from './classNames';
import './IconButton.css';

export interface IconButtonProps extends ButtonProps {
  /** Its name, also shown when the pointer rests on it. */
  label: string;
}

/** A button with nothing but an icon. */
export function IconButton({ label, className, ...rest }: IconButtonProps) {
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      aria-label={label}
      title={label}
      className={classNames('icon-button', className)}
      {...rest}
    />
  );
}
