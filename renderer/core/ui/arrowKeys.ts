import type { KeyboardEvent } from 'react';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/**
 * Lets the arrows, Home and End move the focus inside a group, round its ends. Answers the member
 * that got it.
 */
export function moveFocus(event: KeyboardEvent, members: HTMLElement[]): HTMLElement | undefined {
  const current = members.indexOf(document.activeElement as HTMLElement);
  const next = arrowTarget(event.key, current, members.length);
  if (next === undefined) return undefined;
  event.preventDefault();
  members[next]?.focus();
  return members[next];
}

/** The place that a key leads to from `current`, which is -1 outside the group. */
export function arrowTarget(key: string, current: number, count: number): number | undefined {
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  const step = STEPS[key];
  if (step === undefined) return undefined;
  if (current < 0) return step > 0 ? 0 : count - 1;
  return (current + step + count) % count;
}
