import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { VoiceMessageService } from '../../conversations';
import { render, signInAs } from '../../core/testing';
import type { VoiceNote } from '../types';
import { forgetVoiceNotes } from '.';
import { useVoiceNotes } from './useVoiceNotes';

/** Answers at once. */
class Encoder {
  onmessage?: (event: { data: BlobPart[] }) => void;
  postMessage = () => this.onmessage?.({ data: ['mp3'] });
  terminate() {}
}
class Decoder {
  decodeAudioData = async () => ({ numberOfChannels: 0 });
}

const send = vi.fn<(note: VoiceNote) => Promise<boolean>>();
let page: Awaited<ReturnType<typeof render>>;
let notes: ReturnType<typeof useVoiceNotes>;
function Chat({ id }: { id: string }) {
  notes = useVoiceNotes(id, send);
  return notes.question;
}

beforeEach(() => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const service = VoiceMessageService.getInstance();
  vi.spyOn(service, 'getLastRecordedBlob').mockReturnValue(new Blob(['voice']));
  vi.stubGlobal('Worker', Encoder);
  vi.stubGlobal('OfflineAudioContext', Decoder);
  signInAs('me');
});
afterEach(async () => {
  await page.unmount();
  forgetVoiceNotes();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  send.mockReset();
});

async function open(id: string) {
  await page?.unmount();
  page = await render(<Chat id={id} />);
}
const take = (isInterrupted: boolean) =>
  act(() => notes.take({ address: 'blob:1', seconds: 65, replyToId: 'm1', isInterrupted }));
const buttons = () => [...page.container.querySelectorAll('button')];

it.each([
  { what: 'that did not go', isInterrupted: false },
  { what: 'that was interrupted', isInterrupted: true },
])('keeps a voice note $what, and asks in its own chat', async ({ isInterrupted }) => {
  send.mockResolvedValueOnce(isInterrupted).mockResolvedValue(true);
  await open('ana');
  await take(isInterrupted);
  const tries = send.mock.calls.length;
  expect(tries).toBe(isInterrupted ? 0 : 1);

  await open('bea');
  expect(buttons()).toEqual([]);
  await open('ana');
  expect(page.container.textContent).toContain('1:05');
  // Whoever is writing meanwhile would press a button without a look.
  expect(document.activeElement?.tagName).toBe('DIALOG');
  // A click beside the question is no answer to it.
  await act(async () => page.container.querySelector('dialog')?.click());
  expect(buttons()).toEqual([]);
  await open('ana');
  await act(async () => buttons().at(-1)?.click());
  expect(buttons()).toEqual([]);
  expect(send).toHaveBeenCalledTimes(tries + 1);
  expect(send.mock.lastCall?.[0]).toMatchObject({ seconds: 65, replyToId: 'm1' });
  expect(send.mock.lastCall?.[0].audio.type).toBe('audio/mpeg');
});

it('asks about each note by itself, also who double-clicks', async () => {
  send.mockResolvedValue(true);
  await open('ana');
  await take(true);
  await take(true);
  for (const detail of [1, 2]) {
    const press = new MouseEvent('click', { bubbles: true, detail });
    await act(async () => buttons().at(-1)?.dispatchEvent(press));
  }
  expect(send).toHaveBeenCalledOnce();
  expect(buttons()).not.toEqual([]);
});

it("shows nobody another person's note", async () => {
  await open('ana');
  await take(true);
  await act(async () => forgetVoiceNotes());
  expect(buttons()).toEqual([]);

  signInAs('somebody else');
  await take(true);
  expect(buttons()).toEqual([]);
});
