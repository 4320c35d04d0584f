import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MeetingsAdapter, SubtitlesPolicy } from '../../core/meetings';
import { renderHook } from '../../core/testing';
import { MeetingsService } from '../../store';
import { FakeRoom } from '../testing/fakeRoom';
import { autoEnableSubtitles, toSubtitlesState } from './subtitlesState';
import { GUEST_NOTICE_MS, useGuestTranslation } from './useGuestTranslation';
import { SUBTITLES_POLL_MS, useMeetingSubtitles } from './useMeetingSubtitles';

const setGuestLanguage = vi.fn<MeetingsAdapter['setGuestLanguage']>();
const getSubtitles = vi.fn<MeetingsAdapter['getSubtitles']>();
const setSubtitles = vi.fn<MeetingsAdapter['setSubtitles']>();
const POLICY = { subtitles: false, translating: true, can_change: false } as SubtitlesPolicy;

beforeEach(() => {
  vi.useFakeTimers();
  MeetingsService.start({ kind: 'mock', setGuestLanguage, getSubtitles, setSubtitles } as never);
});
afterEach(() => void vi.useRealTimers());

async function openNotices() {
  const room = new FakeRoom();
  const { shown, rerender } = await renderHook(
    (isActive: boolean) => useGuestTranslation(room.asRoom, 'meeting', isActive),
    true,
  );
  const tell = (type: string, fields: Record<string, string>, sender?: string) =>
    act(async () => room.receive({ type, ...fields }, sender));
  return { shown, rerender, tell, room };
}

it('asks for the language of a guest until somebody has said it', async () => {
  const { shown, rerender, tell } = await openNotices();
  const speaker = { source_user: 'guest_1', display_name: 'Ida' };
  // Who has gone is no participant any more, and still not the service.
  await tell('untranslated_speaker', speaker, 'ana');
  expect(shown.current.askAbout).toEqual([]);
  await tell('untranslated_speaker', speaker);
  expect(shown.current.askAbout).toEqual([{ id: 'guest_1', name: 'Ida' }]);

  const guests = JSON.stringify([{ id: 'guest_1', language: 'da' }, { id: 'guest_2' }, null]);
  await tell('guest_state', { guests, timestamp: '2027-01-01T10:00:00Z' });
  await tell('guest_state', { guests: '[]', timestamp: '2027-01-01T09:59:59Z' });
  expect(shown.current).toMatchObject({ askAbout: [], guests: [{ id: 'guest_1', name: '' }] });

  await tell('guest_state', { guests: '[]' });
  await act(async () => shown.current.dismiss('guest_1'));
  await tell('untranslated_speaker', speaker);
  expect(shown.current.askAbout).toEqual([]);
  await rerender(false);
  await rerender(true);
  await tell('untranslated_speaker', speaker);
  expect(shown.current.askAbout).toMatchObject([{ id: 'guest_1' }]);
});

it('asks about each guest who speaks, as long as they are there', async () => {
  const { shown, tell, room } = await openNotices();
  for (const id of ['guest_1', 'guest_2']) room.join(id);
  for (const source_user of ['guest_1', 'guest_2', 'guest_1']) {
    await tell('untranslated_speaker', { source_user });
  }
  const asked = () => shown.current.askAbout.map(({ id }) => id);
  expect(asked()).toEqual(['guest_1', 'guest_2']);
  await act(async () => room.leave('guest_1'));
  expect(asked()).toEqual(['guest_2']);
});

it('says for a while that a guest wants no translation', async () => {
  const { shown, tell } = await openNotices();
  await tell('untranslated_speaker', { source_user: 'guest_1' });
  setGuestLanguage.mockResolvedValue({ success: false, error: 'translation_closed' });
  await act(async () => void (await shown.current.answerFor('guest_1', 'da')));
  await tell('guest_demoted', { source_user: 'guest_1', display_name: 'Ida', language: 'da' });
  expect(shown.current).toMatchObject({
    askAbout: [],
    refused: true,
    turnedOff: { name: 'Ida', language: 'da' },
  });
  await act(async () => void vi.advanceTimersByTime(GUEST_NOTICE_MS));
  expect(shown.current).toMatchObject({ refused: false, turnedOff: null });
});

it("asks no more about another account's meeting", async () => {
  const errors = ['meeting_not_registered', 'offline'];
  errors.push(...Array(5).fill('meeting_not_registered'));
  getSubtitles.mockImplementation(async () => ({ success: false, error: errors.shift() }));
  await renderHook(() => useMeetingSubtitles('meeting', true), undefined);
  await act(() => vi.advanceTimersByTimeAsync(10 * SUBTITLES_POLL_MS));
  expect(getSubtitles).toHaveBeenCalledTimes(5);
});

it('ignores the late answer about a meeting that is left', async () => {
  let answer = (_policy: SubtitlesPolicy) => {};
  getSubtitles.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = (data) => resolve({ success: true, data });
    }),
  );
  const { shown, rerender } = await renderHook(
    (isOpen: boolean) => useMeetingSubtitles('meeting', isOpen),
    true,
  );
  await rerender(false);
  await act(async () => answer(POLICY));
  expect(shown.current.estado).toBeNull();
});

it('shows what was changed, whatever is still answered about the time before', async () => {
  let answer = () => {};
  getSubtitles.mockResolvedValueOnce({ success: true, data: POLICY }).mockReturnValueOnce(
    new Promise((resolve) => {
      answer = () => resolve({ success: true, data: POLICY });
    }),
  );
  setSubtitles.mockResolvedValue({ success: true, data: { ...POLICY, subtitles: true } });
  const { shown } = await renderHook(() => useMeetingSubtitles('meeting', true), undefined);
  await act(() => vi.advanceTimersByTimeAsync(SUBTITLES_POLL_MS));
  await act(() => shown.current.cambiar(true));
  await act(async () => answer());
  expect(shown.current.estado?.subtitulosPuestos).toBe(true);
});

it('turns subtitles on only where it may', async () => {
  const encender = vi.fn(async () => true);
  const leer = async () => toSubtitlesState(POLICY);
  expect(await autoEnableSubtitles({ leer, encender })).toBe('cannot-change');
  expect(await autoEnableSubtitles({ leer: async () => null, encender })).toBe('could-not-read');
  expect(encender).not.toHaveBeenCalled();
});
