import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import './Logo.css';

export const LOGO_GRADIENT =
  'linear-gradient(90deg, #3b82f6 0%, #4da2d6 30%, #4db8a2 65%, #82c341 100%)';
/** For text on that gradient. */
export const LOGO_TEXT_COLOR = '#0f172a';

const PICTURE = '/icon.svg';

export interface LogoProps {
  /** In pixels. */
  size?: number;
  withWordmark?: boolean;
  className?: string;
}

export function Logo({ size = 72, withWordmark = false, className }: LogoProps) {
  const picture = (
    <img
      src={PICTURE}
      width={size}
      height={size}
      draggable={false}
      alt={withWordmark ? '' : 'Tavio'}
      className={classNames('logo', !withWordmark && className)}
    />
  );
  if (!withWordmark) return picture;
  return (
    <span className={classNames('logo-pair', className)}>
      {picture}
      <ProductName style={{ fontSize: Math.round(size * 0.52), lineHeight: 1 }}>Tavio</ProductName>
    </span>
  );
}

/** Words in the logo's colours: the product's name in titles and sentences. */
export function ProductName({ className, style, ...rest }: ComponentProps<'span'>) {
  return (
    <span
      {...rest}
      className={classNames('product-name', className)}
      style={{ backgroundImage: LOGO_GRADIENT, ...style }}
    />
  );
}
