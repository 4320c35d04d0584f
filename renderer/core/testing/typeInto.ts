import { act } from 'react';

/** Fills a field as a person does. React hears nothing of a value that is only set. */
export async function typeInto(field: Element | null | undefined, text: string): Promise<void> {
  if (!field) throw new Error('There is no such field');
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ?? {};
  await act(async () => {
    set?.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
}
