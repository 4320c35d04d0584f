import { act } from 'react';
import { expect, it, vi } from 'vitest';
import { render } from '../testing';
import { TextFieldMenu } from './TextFieldMenu';

const entries = () =>
  [...document.querySelectorAll<HTMLButtonElement>('[role="menuitem"]')].map((entry) => ({
    entry,
    isOn: !entry.disabled,
  }));

function rightClick(element: Element | null): Promise<boolean> {
  const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, composed: true });
  return act(async () => element?.dispatchEvent(event) ?? false);
}

it('offers what a text field can do, and does it there', async () => {
  const execCommand = vi.fn(() => true);
  Object.assign(document, { execCommand });
  const page = await render(
    <>
      <TextFieldMenu />
      <p>Hola</p>
      <input id="text" defaultValue="Nos vemos" />
      <dialog open>
        <input id="secret" type="password" defaultValue="1234" />
      </dialog>
    </>,
  );
  await rightClick(document.querySelector('p'));
  expect(entries()).toEqual([]);

  const field = document.querySelector<HTMLInputElement>('#text');
  field?.setSelectionRange(0, 3);
  await rightClick(field);
  expect(entries().map(({ isOn }) => isOn)).toEqual([true, true, true]);
  await act(async () => entries()[2]?.entry.click());
  expect(execCommand.mock.calls).toEqual([['paste']]);
  expect(document.activeElement).toBe(field);
  expect(entries()).toEqual([]);

  const secret = document.querySelector<HTMLInputElement>('#secret');
  secret?.select();
  await rightClick(secret);
  expect(entries().map(({ isOn }) => isOn)).toEqual([false, false, true]);
  expect(entries()[0]?.entry.closest('dialog')).toBe(secret?.closest('dialog'));
  await page.unmount();
});
