import { act, StrictMode, useState } from 'react';
import { expect, it } from 'vitest';
import { render } from '../testing';
import { useLastingEffect } from './useLastingEffect';

const events: string[] = [];
let call: (id: string) => void;

function Call() {
  const [id, setId] = useState('a');
  call = setId;
  useLastingEffect(() => {
    events.push(`+${id}`);
    return () => void events.push(`-${id}`);
  }, id);
  return null;
}

it('lasts as long as its screen or its key, also where React tries every screen twice', async () => {
  const page = await render(
    <StrictMode>
      <Call />
    </StrictMode>,
  );
  expect(events).toEqual(['+a']);
  await act(async () => call('b'));
  expect(events).toEqual(['+a', '-a', '+b']);
  await page.unmount();
  expect(events).toEqual(['+a', '-a', '+b', '-b']);
});
