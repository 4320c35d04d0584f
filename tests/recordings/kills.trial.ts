import { afterAll, beforeAll, expect, it } from 'vitest';
import es from '../../locales/es.json';
import { PATIENCE, type RecordingPerson, SENT, startRecordingPerson } from './recordingPerson';

const MOMENTS = ['recording', 'stopping', 'uploading'] as const;
/** How far the kills are spread over each of them. */
const SPREAD_MS = { recording: 7000, stopping: 300, uploading: 2000 };
const LONG_BYTES = 40 * 1024 * 1024;
const SEEDS = Array.from({ length: 20 }, (_, index) => index + 1);

const { record, list } = es.actas;
let ana: RecordingPerson;

beforeAll(async () => {
  ana = await startRecordingPerson();
});
afterAll(() => ana?.leave());

/** The same for the same seed, from 0 to 1. */
const fractionOf = (seed: number) => Math.abs(Math.sin(seed) * 10_000) % 1;

it.each(SEEDS)('loses at most the last three seconds in the kill with seed %i', async (seed) => {
  const moment = MOMENTS[seed % MOMENTS.length] ?? 'recording';
  const afterMs = fractionOf(seed) * SPREAD_MS[moment];
  await ana.press(record.start);
  await expect.poll(ana.recordedSeconds, PATIENCE).toBeGreaterThan(3);
  if (moment === 'uploading') {
    await ana.press(record.stop);
    await ana.sees(list.states.guardada);
    await ana.lengthen(LONG_BYTES);
    await ana.order();
  }
  if (moment === 'stopping') void ana.press(record.stop).catch(() => {});
  await new Promise((resolve) => setTimeout(resolve, afterMs));
  const seconds = moment === 'recording' ? await ana.recordedSeconds() : 4;
  await ana.kill();

  const row = ana.page().locator('.recording-row');
  await row.waitFor();
  const [file] = ana.files();
  expect(file?.seconds).toBeGreaterThan(seconds - 4);
  const state = row.locator('.state-words');
  const isSettled = async () => {
    const words = (await state.textContent()) ?? '';
    return words === list.states.guardada || SENT.test(words);
  };
  await expect.poll(isSettled, PATIENCE).toBe(true);
  if ((await state.textContent()) === list.states.guardada) await ana.order();
  await ana.sees(SENT);
  expect(ana.receivedAudio().equals(file?.content ?? Buffer.alloc(0))).toBe(true);

  await ana.press(list.delete);
  await ana.page().getByRole('dialog').getByRole('button', { name: list.delete }).click();
  await ana.sees(list.empty);
});
