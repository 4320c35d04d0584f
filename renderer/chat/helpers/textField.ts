/**
 * Puts something where the caret is, or in place of what is selected, and the caret behind it.
 * Answers the new text; without a field, the addition stands at the end. A full field stays as it is.
 */
export function insertAtCaret(
  field: HTMLTextAreaElement | null,
  text: string,
  added: string,
): string {
  if (!field) return text + added;
  const { selectionStart, selectionEnd, maxLength, value } = field;
  const length = value.length - (selectionEnd - selectionStart) + added.length;
  if (maxLength >= 0 && length > maxLength) return value;
  const { activeElement } = document;
  field.focus();
  // Typed in like this, it can be undone, and what was typed before it, too.
  const isTyped = document.execCommand?.('insertText', false, added);
  if (!isTyped) field.setRangeText(added, selectionStart, selectionEnd, 'end');
  if (activeElement instanceof HTMLElement && activeElement !== field) activeElement.focus();
  return field.value;
}

/** As the field's style says, where a browser doesn't heed it: else one line of a text is seen. */
export function growWithText(field: HTMLTextAreaElement | null): void {
  if (!field || CSS.supports('field-sizing: content')) return;
  field.style.height = 'auto';
  // Out of sight it has none.
  if (field.scrollHeight > 0) field.style.height = `${field.scrollHeight}px`;
}

/** Of the chat in this window, to go on writing. */
export function focusComposer(): void {
  focusEnd(document.querySelector('.composer:not([hidden]) .composer-field'));
}

/** To write on where the text ends. */
export function focusEnd(field: HTMLTextAreaElement | null): void {
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}
