import { act, useState } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { render } from '../testing/render';
import { useHeadingFocus } from './useHeadingFocus';

let page: Awaited<ReturnType<typeof render>>;
beforeEach(() => vi.useFakeTimers());
afterEach(async () => {
  await page.unmount();
  vi.useRealTimers();
});

let load: () => void;

function Screen({ isThere = true }: { isThere?: boolean }) {
  const [isLoaded, setIsLoaded] = useState(isThere);
  load = () => setIsLoaded(true);
  useHeadingFocus('Entrar');
  return (
    <main>
      {isLoaded && <h1>Entrar</h1>}
      <input />
    </main>
  );
}

const focused = () => document.activeElement?.localName;

it('says which screen has come, also when it is read a moment later', async () => {
  page = await render(<Screen isThere={false} />);
  await vi.advanceTimersByTimeAsync(500);
  expect(focused()).toBe('body');
  await act(async () => load());
  await vi.advanceTimersByTimeAsync(500);
  expect(focused()).toBe('h1');
});

it('takes the focus from nothing', async () => {
  page = await render(<Screen />);
  page.container.querySelector('input')?.focus();
  await vi.advanceTimersByTimeAsync(5000);
  expect(focused()).toBe('input');
});
