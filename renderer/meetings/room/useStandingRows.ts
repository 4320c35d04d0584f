import { useLayoutEffect, useRef, useState } from 'react';
import { ignorePointer } from '../../core/ui';

/** Who was about to decide on somebody sees by then who stands there now. */
const STANDING_MS = 500;

/**
 * Keeps a press from whoever has just taken the place of somebody else in a list, unless the person's own
 * press, which they tell with `notePress`, moved them.
 */
export function useStandingRows(ids: string[]) {
  const list = useRef<HTMLUListElement>(null);
  const isOwnMove = useRef(false);
  const [places] = useState(() => new Map<string, { top: number; sinceMs: number }>());

  useLayoutEffect(() => {
    for (const id of places.keys()) if (!ids.includes(id)) places.delete(id);
    for (const [index, id] of ids.entries()) {
      const row = list.current?.children[index];
      if (!(row instanceof HTMLElement)) continue;
      const place = places.get(id);
      if (place?.top === row.offsetTop) continue;
      places.set(id, { top: row.offsetTop, sinceMs: place?.sinceMs ?? performance.now() });
      if (!isOwnMove.current) ignorePointer(row, STANDING_MS);
    }
  });

  return {
    list,

    notePress(): void {
      isOwnMove.current = true;
      setTimeout(() => {
        isOwnMove.current = false;
      });
    },

    /** Whether the person can have seen them. */
    hasStood: (id: string) =>
      performance.now() - (places.get(id)?.sinceMs ?? Number.POSITIVE_INFINITY) >= STANDING_MS,
  };
}
