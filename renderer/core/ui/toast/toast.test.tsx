import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { render } from '../../testing/render';
import { Toast, useToast } from '.';

let messages: ReturnType<typeof useToast>;
let page: Awaited<ReturnType<typeof render>>;

function Screen() {
  messages = useToast();
  return <Toast {...messages.toast} onHide={messages.hideToast} />;
}

beforeEach(async () => {
  vi.useFakeTimers();
  page = await render(<Screen />);
});
afterEach(async () => {
  await page.unmount();
  vi.useRealTimers();
});

const shown = () => page.container.querySelector('.toast');
const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms));

it('leaves by itself, on the schedule of its first words', async () => {
  expect(shown()).toBeNull();
  await act(async () => messages.showError('No se pudo'));
  expect(shown()?.textContent).toBe('No se pudo');
  await pass(2000);
  await act(async () => messages.showSuccess('Ahora sí'));
  expect(shown()?.textContent).toBe('Ahora sí');
  await pass(1000);
  expect(shown()?.className).toContain('leaving');
  await pass(200);
  expect(shown()).toBeNull();
  expect(messages.toast).toEqual({ visible: false, message: 'Ahora sí', type: 'success' });

  await act(async () => messages.showInfo('Otra vez'));
  expect(shown()?.textContent).toBe('Otra vez');
});

it('tells nobody that it has gone when its screen went first', async () => {
  const onHide = vi.fn();
  const other = await render(<Toast visible message="Adiós" onHide={onHide} />);
  await pass(3100);
  await other.unmount();
  await pass(1000);
  expect(onHide).not.toHaveBeenCalled();
});
