import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import { EmojiPicker, forgetRecentEmojis } from './index';

const chosen: string[] = [];
let page: Awaited<ReturnType<typeof render>>;

beforeAll(() => i18nReady);
beforeEach(() => {
  chosen.length = 0;
});
afterEach(async () => {
  await page.unmount();
  localStorage.clear();
  vi.restoreAllMocks();
});

async function openPicker() {
  page = await render(
    <>
      <input />
      <EmojiPicker alElegir={(emoji) => chosen.push(emoji)} />
    </>,
  );
  page.container.querySelector('input')?.focus();
  await clickTwice();
}

async function reopen() {
  for (let press = 0; press < 2; press++) {
    await act(async () => button('Emoticonos')?.click());
  }
}

/** Whoever double-clicks wants it open, too. */
async function clickTwice() {
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { bubbles: true, detail });
    await act(async () => button('Emoticonos')?.dispatchEvent(click));
  }
}

const panel = () => page.container.querySelector('[role=dialog]');
const recent = () =>
  panel()?.querySelector('h3') ? panel()?.querySelector('.emoji-grid')?.textContent : undefined;

function button(name: string) {
  const buttons = [...page.container.querySelectorAll('button')];
  return buttons.find((one) => (one.getAttribute('aria-label') ?? one.textContent) === name);
}

async function press(name: string) {
  const event = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
  await act(async () => button(name)?.dispatchEvent(event));
  return event;
}

it('hands over emojis, leaves the focus in the field and remembers the newest', async () => {
  localStorage.setItem('tavio.emojis.recientes', '["👻", 7, "🤡"]');
  await openPicker();
  expect(recent()).toBe('👻🤡');
  expect((await press('😀')).defaultPrevented).toBe(true);
  await press('Comida');
  await press('🍕');
  await press('👻');
  expect(chosen).toEqual(['😀', '🍕', '👻']);
  // What the next quick press is for stays in its place.
  expect(recent()).toBe('👻🤡');
  await reopen();
  expect(recent()).toBe('👻🍕😀🤡');

  await press('Caras');
  const faces = [...page.container.querySelectorAll('.emoji-grid:last-child button')].slice(20, 36);
  for (const { textContent } of faces) await press(textContent ?? '');
  await reopen();
  expect(recent()).toBe(
    faces
      .map(({ textContent }) => textContent)
      .reverse()
      .join(''),
  );

  forgetRecentEmojis();
  expect(localStorage.length).toBe(0);
});

it('closes with Escape alone, and with a press beside it', async () => {
  await openPicker();
  const heard = vi.fn();
  page.container.addEventListener('keydown', heard);
  const pressed = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
  await act(async () => page.container.querySelector('input')?.dispatchEvent(pressed));
  expect(panel()).toBeNull();
  expect(heard).not.toHaveBeenCalled();

  await act(async () => button('Emoticonos')?.click());
  await press('Naturaleza');
  expect(panel()).not.toBeNull();
  const outside = new MouseEvent('mousedown', { bubbles: true });
  await act(async () => page.container.querySelector('input')?.dispatchEvent(outside));
  expect(panel()).toBeNull();
});

it('goes on without a list that it can not read', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  localStorage.setItem('tavio.emojis.recientes', '{broken');
  await openPicker();
  expect(recent()).toBeUndefined();
  expect(warned.mock.calls[0]?.[0]).toContain('[Emojis] No se pudieron leer los recientes:');
});
