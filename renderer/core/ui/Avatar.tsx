import { Phone } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { logger, urlTemplate } from '../log';
import { usableAvatarUrl } from '../net';
import { classNames } from './classNames';
import { Picture } from './Picture';
import { usePictureLoss } from './usePictureLoss';
import './Avatar.css';

/** In pixels. */
export const AVATAR_SIZES = {
  sm: { diameter: 32, initials: 12, dot: 8 },
  md: { diameter: 40, initials: 13, dot: 10 },
  lg: { diameter: 48, initials: 14, dot: 12 },
  xl: { diameter: 64, initials: 16, dot: 14 },
  '2xl': { diameter: 96, initials: 24, dot: 16 },
};

export interface AvatarProps extends ComponentProps<'div'> {
  src?: string | null;
  alt?: string;
  /** A name, for the initials; a telephone number has none. */
  fallback?: string;
  size?: keyof typeof AVATAR_SIZES;
  /** Absent, nothing is said about it. */
  isOnline?: boolean;
}

/** A person's or group's picture, or the initials where there is none. */
export function Avatar({
  src,
  alt,
  fallback,
  size = 'md',
  isOnline,
  className,
  style,
  ...rest
}: AvatarProps) {
  const { diameter, initials, dot } = AVATAR_SIZES[size];
  return (
    <div
      {...rest}
      className={classNames('avatar', className)}
      style={{ width: diameter, height: diameter, fontSize: initials, ...style }}
    >
      <Face
        address={usableAvatarUrl(src)}
        name={alt ?? fallback ?? ''}
        initials={isTelephone(fallback) ? <Phone size={initials + 4} /> : initialsOf(fallback)}
      />
      {isOnline !== undefined && (
        <span
          className={`avatar-dot avatar-dot-${isOnline ? 'online' : 'offline'}`}
          style={{ width: dot, height: dot }}
        />
      )}
    </div>
  );
}

function Face(props: { address: string | undefined; name: string; initials: ReactNode }) {
  const { address, name, initials } = props;
  const [isLost, lose] = usePictureLoss(address);
  if (!address || isLost) {
    return (
      <span className="avatar-face" {...(name ? { role: 'img', 'aria-label': name } : {})}>
        {initials}
      </span>
    );
  }
  const showInitials = () => {
    logger.network.warn('[Avatar] No se pudo cargar la imagen:', urlTemplate(address));
    lose();
  };
  return <Picture className="avatar-face" src={address} alt={name} onError={showInitials} />;
}

/** Somebody who is known by nothing but their number. */
function isTelephone(name = ''): boolean {
  return /^\+\d/.test(name);
}

/** Of the first two words. */
export function initialsOf(name = ''): string {
  // A sign between two names is nobody's initial.
  const words = name.split(/\s+/).filter((part) => !/^\p{P}+$/u.test(part));
  const letters = words.flatMap((part) => Array.from(part).slice(0, 1));
  return Array.from(letters.join('').toUpperCase()).slice(0, 2).join('') || '?';
}
