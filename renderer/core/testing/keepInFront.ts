import { act } from 'react';
import { vi } from 'vitest';

/** The window has the keyboard for so long, or another one has. With fake timers. */
export async function keepInFront(isInFront: boolean, durationMs: number): Promise<void> {
  vi.spyOn(document, 'hasFocus').mockReturnValue(isInFront);
  window.dispatchEvent(new Event(isInFront ? 'focus' : 'blur'));
  await act(() => vi.advanceTimersByTimeAsync(durationMs));
}
