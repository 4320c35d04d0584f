import type { ComponentProps, MouseEvent } from 'react';
import { classNames } from './classNames';
import { Spinner } from './Spinner';
import './Button.css';

export interface ButtonLook {
  /** `primary` is the one solid action of a screen or dialog. */
  variant?: 'default' | 'primary' | 'success' | 'danger' | 'warning' | 'ghost' | 'outline' | 'link';
  size?: 'default' | 'sm' | 'lg' | 'xl' | 'icon' | 'icon-sm' | 'icon-lg' | 'icon-xl';
}

export interface ButtonProps extends ButtonLook, ComponentProps<'button'> {
  /** While the button's action runs: it keeps its width and the focus, and can't be pressed. */
  isLoading?: boolean;
}

/** Submits no form unless its `type` says so. */
export function Button({
  variant,
  size,
  isLoading = false,
  type = 'button',
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  // A disabled button would lose the focus, so a busy one is only deaf. Enter in a form's field
  // arrives here as a click too.
  const ignore = (event: MouseEvent) => event.preventDefault();
  return (
    <button
      {...rest}
      type={type}
      className={classNames(buttonVariants({ variant, size }), className)}
      onClick={isLoading ? ignore : onClick}
      {...(isLoading && { 'aria-busy': true, 'aria-disabled': true })}
    >
      <span className="button-label">{children}</span>
      {isLoading && <Spinner label="" />}
    </button>
  );
}
Button.displayName = 'Button';

/** The classes of a button's look, for links that look like one. */
export function buttonVariants({ variant = 'default', size = 'default' }: ButtonLook = {}): string {
  return `button button-${variant} button-size-${size}`;
}
