/** So soon nobody presses on purpose what they have only just seen. */
const UNSEEN_MS = 300;

/**
 * For what comes to lie under the pointer by itself: whoever was about to press meant what lay there
 * before. Keys and the focus stay as they are.
 */
export function ignorePointer(element: Element | null, ms = UNSEEN_MS): void {
  element?.animate({ pointerEvents: ['none', 'none'] }, ms);
}
