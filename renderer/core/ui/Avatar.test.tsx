import { act, useState } from 'react';
import { expect, it, vi } from 'vitest';
import { callSocketService } from '../sockets';
import { render } from '../testing/render';
import { Avatar } from '.';

it.each([
  ['ana maria lopez', 'AM'],
  [' ليلى  حداد ', 'لح'],
  ['😀 Grupo', '😀G'],
  ['Español · English', 'EE'],
  [undefined, '?'],
])('writes %s as %s, without asking for a broken address', async (name, initials) => {
  const { container, unmount } = await render(
    <Avatar src="/files/undefined/avatar.png" fallback={name} />,
  );
  expect(container.textContent).toBe(initials);
  expect(container.querySelector('img')).toBeNull();
  await unmount();
});

it('draws no picture that would take the computer’s memory', async () => {
  const { container, unmount } = await render(
    <Avatar src="https://api.invalid/c.png" fallback="Ana" />,
  );
  const picture = container.querySelector('img');
  expect(picture?.style.visibility).toBe('hidden');
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const loadAs = (width: number) => {
    for (const side of ['naturalWidth', 'naturalHeight']) {
      Object.defineProperty(picture, side, { value: width, configurable: true });
    }
    return act(async () => picture?.dispatchEvent(new Event('load')));
  };
  await loadAs(2000);
  expect(picture?.style.visibility).toBe('');
  await loadAs(22_400);
  expect(container.textContent).toBe('A');
  await unmount();
  warned.mockRestore();
});

let setSource = (_: string) => {};
function Person() {
  const [source, set] = useState('https://api.invalid/a/secret-name.png');
  setSource = set;
  return <Avatar src={source} fallback="Haruka Mori" />;
}

it('shows the initials when the picture fails, until there is another one', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { container, unmount } = await render(<Person />);
  const picture = () => container.querySelector('img');
  await act(async () => picture()?.dispatchEvent(new Event('error')));
  expect(container.textContent).toBe('HM');
  expect(warned.mock.calls.flat().join()).not.toContain('secret-name');

  await act(async () => setSource('https://api.invalid/b.png'));
  expect(picture()?.src).toBe('https://api.invalid/b.png');

  await act(async () => picture()?.dispatchEvent(new Event('error')));
  expect(picture()).toBeNull();
  // The service may only have been away.
  await act(async () => Reflect.get(callSocketService, 'bus').emit('connect', undefined));
  expect(picture()?.src).toBe('https://api.invalid/b.png');
  await unmount();
  warned.mockRestore();
});
