import { act, type ExoticComponent, Fragment, type PropsWithChildren, type ReactNode } from 'react';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { expect, vi } from 'vitest';
import { noticeStore } from '../notices';
import { DialogHost, NoticeToast } from '../ui';
import { render } from './render';
import { typeInto } from './typeInto';

/** A busy machine may need it; a fast one never waits for it. */
export const PATIENCE = { timeout: 4000 };

/**
 * A screen with its texts, where things are found by their names as a person finds them. `Around` it all,
 * React's StrictMode takes the new screen away and back at once; further in it would not.
 */
export async function openScreen(
  screen: ReactNode,
  Around: ExoticComponent<PropsWithChildren> = Fragment,
) {
  noticeStore.getState().ocultar();
  const { container, unmount } = await render(
    <Around>
      <MemoryRouter initialEntries={['/here']}>
        <DialogHost />
        <NoticeToast />
        <Routes>
          <Route path="/here" element={screen} />
          <Route path="*" element={<Elsewhere />} />
        </Routes>
      </MemoryRouter>
    </Around>,
  );
  const findAll = (name: string) =>
    [...container.querySelectorAll<HTMLInputElement>('button, input, textarea')].filter(
      (element) => nameOf(element) === name,
    );
  const find = (name: string) => {
    const [found] = findAll(name);
    if (!found) throw new Error(`Nothing is called ${name}:\n${container.textContent}`);
    return found;
  };
  const text = () => container.textContent ?? '';
  return {
    container,
    unmount,
    findAll,
    find,
    text,
    /** Waits for these words. */
    reads: (words: string) => vi.waitFor(() => expect(text()).toContain(words), PATIENCE),
    press: (name: string) => act(async () => find(name).click()),
    /** The rest of a double click, on what has come to lie under the pointer. */
    pressAgain: (name: string) =>
      act(async () => {
        find(name).dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
      }),
    type: (name: string, words: string) => typeInto(find(name), words),
  };
}

export type OpenedScreen = Awaited<ReturnType<typeof openScreen>>;

/** Stands for all other screens: tells which one it is, and what it was handed. */
function Elsewhere() {
  const { pathname, state } = useLocation();
  return `${pathname} ${JSON.stringify(state)}`;
}

function nameOf(element: HTMLInputElement): string | null {
  return element.getAttribute('aria-label') ?? readableText(element.labels?.[0] ?? element);
}

function readableText(element: Element): string | null {
  const copy = element.cloneNode(true) as Element;
  for (const hidden of copy.querySelectorAll('[aria-hidden=true]')) hidden.remove();
  return copy.textContent;
}
