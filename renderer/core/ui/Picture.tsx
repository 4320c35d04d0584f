import { type ComponentProps, useState } from 'react';

/** In points. Tavio itself sends none with more than 4 million. */
const MOST_POINTS = 50_000_000;

/** Not those of blobs: each is another one, and shown once. */
const fitting = new Set<string>();

interface PictureProps extends Omit<ComponentProps<'img'>, 'onError' | 'onLoad'> {
  src: string;
  alt: string;
  /** It can't be had, or not be shown. */
  onError?(): void;
  /** In place of `onError`. */
  onTooLarge?(): void;
}

/**
 * A picture that may come from anybody. Of a few bytes one can be made that takes all memory of the computer:
 * nothing is drawn before its size is known, which the engine reads without opening the rest.
 */
export function Picture({ onError, onTooLarge = onError, style, ...picture }: PictureProps) {
  const { src } = picture;
  const [known, setKnown] = useState<{ src: string; fits?: boolean }>({
    src,
    fits: fitting.has(src) || undefined,
  });
  const fits = known.src === src ? known.fits : undefined;
  if (fits === false) return null;
  return (
    <img
      draggable={false}
      {...picture}
      alt={picture.alt}
      style={fits ? style : { ...style, visibility: 'hidden' }}
      onError={onError}
      onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
        const isSmallEnough = naturalWidth * naturalHeight <= MOST_POINTS;
        setKnown({ src, fits: isSmallEnough });
        if (!isSmallEnough) onTooLarge?.();
        else if (!src.startsWith('blob:')) fitting.add(src);
      }}
    />
  );
}
