import { type PointerEvent, useRef } from 'react';

/** So far a finger trembles in a tap. Beyond that the engine takes it for scrolling. */
const TREMBLE_PX = 15;

/**
 * For a slider: the engine moves it at a finger's first touch, before it knows that this will be scrolling. Then
 * the value from before the touch returns. A busy engine tells of no cancelled touch, but the finger begins
 * upwards or downwards; if it was to slide all the same, the slider goes on following it.
 */
export function useTouchedValue(value: number, onChange: (value: number) => void) {
  const before = useRef(value);
  const touchedAt = useRef<{ x: number; y: number }>(null);
  return {
    onPointerDown({ pointerType, clientX: x, clientY: y }: PointerEvent) {
      before.current = value;
      touchedAt.current = pointerType === 'touch' ? { x, y } : null;
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { current: from } = touchedAt;
      if (!from) return;
      const [aside, upright] = [Math.abs(clientX - from.x), Math.abs(clientY - from.y)];
      if (Math.hypot(aside, upright) < TREMBLE_PX) return;
      touchedAt.current = null;
      if (upright > aside) onChange(before.current);
    },
    onPointerCancel: () => onChange(before.current),
  };
}
