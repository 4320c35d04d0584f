/** What a press does something to. */
export const CONTROL = 'button, a, label, input, select, textarea, summary, [role=menuitem]';
/** Where presses place the cursor, select words or move a slider, and keys write. */
export const FIELD =
  'textarea, input:not([type=button], [type=submit], [type=checkbox], [type=radio], [type=file])';

export function pressedBy({ target }: Event): Element | undefined {
  if (!(target instanceof Element)) return undefined;
  return target.closest(CONTROL) ?? target;
}

/** Neither the browser nor anything of the page hears of it. */
export function skip(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
