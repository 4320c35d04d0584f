import { type PointerEvent, useRef } from 'react';
import { isTrembling } from './isTrembling';

/**
 * For a slider: the engine moves it at a finger's first touch, before it knows that this will be scrolling. Then
 * the value from before the touch returns. A busy engine tells of no cancelled touch, but the finger begins
 * upwards or downwards; if it was to slide all the same, the slider goes on following it.
 */
export function useTouchedValue(value: number, onChange: (value: number) => void) {
  const before = useRef(value);
  const touchedAt = useRef<Pick<PointerEvent, 'clientX' | 'clientY'>>(null);
  return {
    onPointerDown({ pointerType, clientX, clientY }: PointerEvent) {
      before.current = value;
      touchedAt.current = pointerType === 'touch' ? { clientX, clientY } : null;
    },
    onPointerMove(now: PointerEvent) {
      const { current: from } = touchedAt;
      if (!from || isTrembling(from, now)) return;
      touchedAt.current = null;
      const isUpright = Math.abs(now.clientY - from.clientY) > Math.abs(now.clientX - from.clientX);
      if (isUpright) onChange(before.current);
    },
    onPointerCancel: () => onChange(before.current),
  };
}
