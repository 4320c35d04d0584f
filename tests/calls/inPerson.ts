import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type Caller, PATIENCE } from './caller';

/** Opens the window in which two people at one computer begin to talk. */
export async function openInPerson({ press, main, texts, window }: Caller): Promise<Page> {
  await press(main, texts.tabs.localTranslation);
  return window('localTranslationWindow');
}

/** Each of them takes a headset, and they begin. */
export async function startInPerson({ texts }: Caller, screen: Page): Promise<void> {
  const headsets = screen.getByLabel(texts.localTranslation.headset);
  await headsets.first().selectOption('Fake Audio Output 1');
  await headsets.last().selectOption('Fake Audio Output 2');
  // Stopping takes the place of starting, which a double click must not reach.
  await screen.getByRole('button', { name: texts.localTranslation.start, exact: true }).dblclick();
}

export async function talkInPerson(caller: Caller, screen: Page): Promise<void> {
  await startInPerson(caller, screen);
  await areConnected(caller, screen);
}

export async function areConnected({ texts }: Caller, screen: Page): Promise<void> {
  const connected = screen.getByText(texts.localTranslation.statusConnected, { exact: true });
  await expect.poll(() => connected.count(), PATIENCE).toBe(2);
}
