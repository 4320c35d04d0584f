import { act, useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { render } from '../core/testing';
import { useAvatarImage } from './useAvatarImage';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
});

let show: (address: string) => void;
let image: ReturnType<typeof useAvatarImage>;

function Face() {
  const [address, setAddress] = useState('/ana.jpg');
  show = setAddress;
  image = useAvatarImage(address);
  return null;
}

it('forgets a picture that can not be loaded, until there is another', async () => {
  const face = await render(<Face />);
  expect(image.url).toMatch(/^https:.*\/ana.jpg$/);
  await act(async () => image.alPerderse());
  expect(image.url).toBeUndefined();
  await act(async () => show('/bea.jpg'));
  expect(image.url).toMatch(/\/bea.jpg$/);
  await act(async () => show('/ana.jpg'));
  expect(image.url).toMatch(/\/ana.jpg$/);
  await face.unmount();
});
