import { Button, type ButtonProps } from './Button';

export interface IconButtonProps extends ButtonProps {
  /** Its name, also shown when the pointer rests on it. */
  label: string;
}

/** A button with nothing but an icon. */
export function IconButton({ label, ...rest }: IconButtonProps) {
  return <Button variant="ghost" size="icon-sm" aria-label={label} title={label} {...rest} />;
}
