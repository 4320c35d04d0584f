import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { heedPresses } from '../ui';

heedPresses();

/** Draws an element into a page of its own, until `unmount`. */
export async function render(element: ReactNode) {
  (globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  await act(async () => root.render(element));
  return {
    container,
    async unmount() {
      await act(async () => root.unmount());
      container.remove();
    },
  };
}
