import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import es from '../../locales/es.json';
import { PATIENCE, type RecordingPerson, SENT, startRecordingPerson } from './recordingPerson';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const { record, list, jobs, tabs } = es.actas;
const NAME = 'Comité de la feria';

let ana: RecordingPerson;

beforeAll(async () => {
  ana = await startRecordingPerson();
});
afterAll(() => ana?.leave());

it('brings a meeting from the microphone to its minutes, though the computer dies in it', async () => {
  await ana.page().getByLabel(record.namePlaceholder).fill(NAME);
  await ana.press(record.start);
  await expect.poll(ana.recordedSeconds, PATIENCE).toBeGreaterThan(0);
  await ana.press(record.pause);
  await ana.sees(record.paused);
  await ana.page().getByRole('link', { name: es.tabs.contacts, exact: true }).click();
  await ana.openActas();
  await ana.press(record.resume);
  await expect.poll(ana.recordedSeconds, PATIENCE).toBeGreaterThan(6);
  const seconds = await ana.recordedSeconds();
  await ana.kill();

  await ana.sees(NAME);
  await ana.sees(list.states.guardada);
  const [file] = ana.files();
  expect(file?.seconds).toBeGreaterThan(seconds - 4);
  await ana.press(list.play);
  const player = ana.page().locator('audio');
  const playedSeconds = () => player.evaluate((audio: HTMLAudioElement) => audio.currentTime);
  await expect.poll(playedSeconds, PATIENCE).toBeGreaterThan(0);

  await ana.order();
  await ana.sees(SENT);
  expect(ana.receivedAudio().equals(file?.content ?? Buffer.alloc(0))).toBe(true);
  await ana.page().getByRole('tab', { name: tabs.jobs, exact: true }).click();
  await ana.sees(jobs.acta.ready);
  await ana.page().getByRole('button', { name: jobs.download }).waitFor();

  await ana.page().getByRole('tab', { name: tabs.recordings, exact: true }).click();
  await ana.sees(list.states.lista);
  await ana.press(list.delete);
  await ana.page().getByRole('dialog').getByRole('button', { name: list.delete }).click();
  await ana.sees(list.empty);
  expect(ana.files()).toEqual([]);
});

it('outlives a session that ends elsewhere, but leaves nothing after a sign-out here', async () => {
  await ana.press(record.start);
  await expect.poll(ana.recordedSeconds, PATIENCE).toBeGreaterThan(3);
  const { token } = await ana.service.signInAgain(ana.user);
  await ana.service.request('POST', '/api/sessions/close-others', { token });
  await ana.sees(es.auth.sesionAnulada);
  await ana.signIn(ana.user);
  await ana.openActas();
  await ana.sees(list.states.guardada);
  expect(ana.files()[0]?.seconds).toBeGreaterThan(2);

  await ana.page().getByRole('link', { name: es.tabs.account, exact: true }).click();
  await ana.press(es.account.sections.logout);
  const question = ana.page().getByRole('dialog');
  await question.getByText(list.deleteBody).waitFor();
  await question.getByRole('button', { name: es.account.sections.logout }).click();
  await ana.signIn(await ana.service.signUp('bea', { preferred_language: 'es' }));
  await ana.openActas();
  await ana.sees(list.empty);
  await ana.page().getByRole('button', { name: record.start }).waitFor();
  expect(ana.files()).toEqual([]);

  await ana.page().getByRole('link', { name: es.tabs.account, exact: true }).click();
  await ana.press(es.account.sections.logout);
  await ana.signIn(ana.user);
  await ana.openActas();
  await ana.sees(list.audioGone);
});
