import type { ReactNode } from 'react';
import { classNames, Picture } from '../../core/ui';
import { useAvatarImage } from '../../people';
import './CallAvatar.css';

export interface CallAvatarProps {
  avatarUrl?: string | null;
  username?: string | null;
  size?: 'md' | 'lg' | 'xl';
  isRinging?: boolean;
  /** Shown without a picture, in place of the initials. */
  icon?: ReactNode;
}

/** The other person, large and round. */
export function CallAvatar(props: CallAvatarProps) {
  const { avatarUrl, username, size = 'xl', isRinging, icon } = props;
  const picture = useAvatarImage(avatarUrl);
  const name = username ?? '';
  return (
    <div
      className={classNames(
        'call-avatar',
        `call-avatar-${size}`,
        isRinging && 'call-avatar-ringing',
      )}
    >
      {picture.url ? (
        <Picture src={picture.url} alt={name} onError={picture.alPerderse} />
      ) : (
        <span role="img" aria-label={name}>
          {icon ?? initialsOf(name)}
        </span>
      )}
    </div>
  );
}

function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map((word) => Array.from(word)[0]?.toUpperCase()).join('') || '?';
}
