import { act, StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { useLastingEffect } from './useLastingEffect';

const events: string[] = [];

function Call({ id }: { id: string }) {
  useLastingEffect(() => {
    events.push(`+${id}`);
    return () => void events.push(`-${id}`);
  }, id);
  return null;
}

it('lasts as long as its screen or its key, also where React tries every screen twice', async () => {
  const root = createRoot(document.createElement('div'));
  const show = (id: string) =>
    act(async () =>
      root.render(
        <StrictMode>
          <Call id={id} />
        </StrictMode>,
      ),
    );
  await show('a');
  expect(events).toEqual(['+a']);
  await show('b');
  expect(events).toEqual(['+a', '-a', '+b']);
  await act(async () => root.unmount());
  expect(events).toEqual(['+a', '-a', '+b', '-b']);
});
