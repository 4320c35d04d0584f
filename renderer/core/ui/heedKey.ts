import { CONTROL, FIELD, pressedBy, skip } from './pressed';

let heldFrom: EventTarget | null = null;

/**
 * A key that is held presses only once. Of one that belongs to an input method, or closes an open list, the page
 * hears nothing.
 */
export function heedKey(event: KeyboardEvent): void {
  const closesList = event.key === 'Escape' && isOpenList(event.target);
  if (closesList || isOfInputMethod(event)) event.stopImmediatePropagation();
  if (!event.repeat) heldFrom = event.target;
  else if (['Enter', ' ', 'Escape'].includes(event.key) && !isWritten(event)) {
    if (isScrolling(event)) event.stopImmediatePropagation();
    else skip(event);
  }
}

/**
 * The Enter that takes its proposal is no Enter of the text yet, and Escape closes only the proposals. In Safari
 * the composition has ended by then, and only the code still tells, which no real key has.
 */
function isOfInputMethod({ isComposing, keyCode }: KeyboardEvent): boolean {
  return isComposing || keyCode === 229;
}

/** Where a space presses nothing, the browser turns the page with it. */
function isScrolling(event: KeyboardEvent): boolean {
  return event.key === ' ' && !pressedBy(event)?.matches(CONTROL);
}

/** It closes by itself. Where a browser doesn't tell, what lies around it keeps open, too. */
function isOpenList(target: EventTarget | null): boolean {
  const list = target instanceof Element && target.closest('select');
  return !!list && (!CSS.supports('selector(:open)') || list.matches(':open'));
}

/** Where `enterkeyhint` says that Enter does something else, it writes a line only with Shift. */
function isWritten({ key, shiftKey, target }: KeyboardEvent): boolean {
  if (target !== heldFrom || !(target instanceof Element) || !target.matches(FIELD)) return false;
  if (key === ' ') return true;
  return key === 'Enter' && target.matches(shiftKey ? 'textarea' : 'textarea:not([enterkeyhint])');
}
