import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { type CallEvents, callSocketService } from '../../../core/sockets';
import { renderHook } from '../../../core/testing';
import { translationBotService, useTranslationBotWait, useVideoTranslationBot } from '.';

const { waitingTranslation, translationActive, errorBotNotAvailable, errorBotFailed } = texts.call;

function hear(event: 'translation_bot_ready' | 'translation_bot_error', call_session_id: string) {
  const payload: CallEvents[typeof event] = { call_session_id };
  return act(async () => Reflect.get(callSocketService, 'bus').emit(event, payload));
}
const pass = (timeMs: number) => act(() => vi.advanceTimersByTimeAsync(timeMs));

async function startWaiting() {
  const { shown, unmount } = await renderHook(() => useTranslationBotWait('s1'), undefined);
  await act(async () => void shown.current.startWaitingForTranslationBot());
  return { status: () => shown.current.translationStatus, unmount };
}

beforeAll(async () => void (await i18nReady));
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  translationBotService.clearAllCache();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  [5000, translationActive],
  [31_000, waitingTranslation],
])('remembers for a while that the translator has come: %s ms', async (timeMs, status) => {
  await hear('translation_bot_ready', 'S1');
  await pass(timeMs);
  const wait = await startWaiting();
  expect(wait.status()).toBe(status);
  await wait.unmount();
});

it('counts the seconds, and is glad of a translator that comes after all', async () => {
  const wait = await startWaiting();
  await hear('translation_bot_error', 'other');
  await pass(1000);
  expect(wait.status()).toBe(`${waitingTranslation} (29s)`);
  await pass(29_000);
  expect(wait.status()).toBe(errorBotNotAvailable);
  await hear('translation_bot_ready', 's1');
  expect(wait.status()).toBe(translationActive);
  await wait.unmount();
});

it('believes in a video call what the room shows, before what the service says', async () => {
  const isBotInRoom = vi.fn(() => true);
  const { shown, unmount } = await renderHook(
    () => useVideoTranslationBot('s1', true, isBotInRoom),
    undefined,
  );
  await act(async () => void shown.current.startWaitingForTranslationBot());
  await pass(30_000);
  expect(shown.current).toMatchObject({ botError: null, translationStatus: translationActive });
  await hear('translation_bot_error', 's1');
  expect(shown.current.botError).toBe(errorBotFailed);
  await unmount();
});
