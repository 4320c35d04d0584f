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
