import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Lets what began earlier read what the screen says now. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
