import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { render } from '../testing/render';
import { ErrorBoundary } from '.';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const failure = new Error('no name');
let isBroken = true;
function Screen() {
  if (isBroken) throw failure;
  return <p>Contactos</p>;
}

it('puts a way out in the place of a screen that fails', async () => {
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {});
  const windowAction = vi.fn();
  vi.stubGlobal('desktopApi', { windowAction });
  const onError = vi.fn();

  const { container, unmount } = await render(
    <ErrorBoundary onError={onError}>
      <Screen />
    </ErrorBoundary>,
  );
  const [reload, retry] = container.querySelectorAll('button');
  expect(container.textContent).toContain('no name');
  expect(onError.mock.calls[0]?.[0]).toBe(failure);
  expect(onError.mock.calls[0]?.[1].componentStack).toContain('Screen');
  expect(printed.mock.calls.flat().join()).toContain('[ErrorBoundary] Uncaught error:');

  reload?.click();
  expect(windowAction).toHaveBeenCalledWith('reload');

  isBroken = false;
  await act(async () => retry?.click());
  expect(container.textContent).toBe('Contactos');
  await unmount();
});
