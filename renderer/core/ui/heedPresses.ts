/** What a press does something to. */
export const CONTROL = 'button, a, label, input, select, textarea, summary, [role=menuitem]';
/** Where presses place the cursor, select words or move a slider, and keys write. */
const FIELD =
  'textarea, input:not([type=button], [type=submit], [type=checkbox], [type=radio], [type=file])';
/** Sooner than this nobody has seen what their first press did. */
const SEEN_AFTER_MS = 250;

/**
 * One press is one act, for all that lies in the document: the rest of a double click presses nothing, and
 * neither does a key that repeats itself because it is held.
 *
 * Two kinds of controls say that they are different: `data-steps`, on itself or around several, is what
 * one steps through with quick presses, and `data-device` ("on" or "off") a microphone or a camera. Who
 * has switched that on by mistake may press once more to be rid of it.
 */
export function heedPresses(): void {
  document.addEventListener('mousedown', heedMouse, true);
  document.addEventListener('click', heedMouse, true);
  document.addEventListener('keydown', heedKey, true);
}

/** What the first press was on, as that was then: an element may be given to another button meanwhile. */
let first: { pressed?: Element; isStep?: boolean; device?: string; atMs: number } = { atMs: 0 };

function heedMouse(event: MouseEvent): void {
  const pressed = pressedBy(event);
  if (event.detail > 1) {
    if (!isCounted(event, pressed)) skip(event);
  } else if (event.type === 'mousedown') {
    const isStep = !!pressed?.closest('[data-steps]');
    first = { pressed, isStep, device: deviceOf(pressed), atMs: event.timeStamp };
  } else {
    first.atMs = event.timeStamp;
  }
}

/** Whether the rest of a double click does something, too. */
function isCounted({ type, timeStamp }: MouseEvent, pressed: Element | undefined): boolean {
  if (!pressed || pressed !== first.pressed) return false;
  if (pressed.matches(FIELD) || first.isStep) return true;
  // Selects the word. A row around it isn't pressed again.
  if (!pressed.matches(CONTROL)) return type === 'mousedown';
  const isSwitchedOn = first.device === 'off' && deviceOf(pressed) === 'on';
  return isSwitchedOn && timeStamp - first.atMs >= SEEN_AFTER_MS;
}

let heldFrom: EventTarget | null = null;

function heedKey(event: KeyboardEvent): void {
  if (event.key === 'Escape' && isOpenList(event.target)) event.stopImmediatePropagation();
  if (!event.repeat) heldFrom = event.target;
  else if (['Enter', ' ', 'Escape'].includes(event.key) && !isWritten(event)) {
    if (isScrolling(event)) event.stopImmediatePropagation();
    else skip(event);
  }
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

function pressedBy({ target }: Event): Element | undefined {
  if (!(target instanceof Element)) return undefined;
  return target.closest(CONTROL) ?? target;
}

function deviceOf(pressed: Element | undefined): string | undefined {
  return pressed?.closest<HTMLElement>('[data-device]')?.dataset.device;
}

function skip(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
