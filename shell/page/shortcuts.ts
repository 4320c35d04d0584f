export interface PressedKey {
  key: string;
  /** Its place on the keyboard, such as "KeyC". */
  code: string;
  ctrlKey: boolean;
  shiftKey: boolean;
  altKey: boolean;
  metaKey: boolean;
}

const FUNCTION_KEY = /^F\d+$/;

const MOVING_KEYS = ['arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end'];
const EDITING = new Set([
  ...['a', 'c', 'v', 'x', 'z', 'y', 'backspace', 'delete', 'enter', 'insert'],
  ...MOVING_KEYS,
]);
const EDITING_WITH_SHIFT = new Set(['v', 'z', ...MOVING_KEYS]);

/** Opening lists belongs to the page's fields; every other key with Alt belongs to a browser. */
const FIELD_KEYS_WITH_ALT = new Set(['arrowup', 'arrowdown']);

const LETTER_KEY = /^Key([A-Z])$/;

/**
 * Whether the engine, as a browser, would act on the key: open a window, search, print, zoom, go back.
 * What people use to write and to move in a text stays.
 */
export function isEngineShortcut(pressed: PressedKey): boolean {
  const { key, ctrlKey, shiftKey, altKey, metaKey } = pressed;
  const name = nameOf(pressed);
  // Opens the menu of a text field.
  if (key === 'F10' && shiftKey) return false;
  if (FUNCTION_KEY.test(key) || (shiftKey && name === 'escape')) return true;
  // Ctrl with Alt is how some keyboards write "@" and the like.
  if (ctrlKey && altKey) return false;
  if (altKey) return !FIELD_KEYS_WITH_ALT.has(name);
  if (ctrlKey || metaKey) return !(shiftKey ? EDITING_WITH_SHIFT : EDITING).has(name);
  return false;
}

/** A keyboard of another alphabet has the same shortcuts in the same places. */
function nameOf({ key, code }: PressedKey): string {
  const isForeignLetter = key.length === 1 && key > '~';
  return ((isForeignLetter && LETTER_KEY.exec(code)?.[1]) || key).toLowerCase();
}
