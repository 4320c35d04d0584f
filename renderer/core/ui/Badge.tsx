import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import './Badge.css';

export interface BadgeLook {
  variant?: 'default' | 'success' | 'danger' | 'warning' | 'info' | 'translation' | 'direct';
}

/** A pill with a state in a word or two. */
export function Badge({ variant, className, ...rest }: BadgeLook & ComponentProps<'span'>) {
  return <span {...rest} className={classNames(badgeVariants({ variant }), className)} />;
}

export function badgeVariants({ variant = 'default' }: BadgeLook = {}): string {
  return `badge badge-${variant}`;
}
