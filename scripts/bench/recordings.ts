/*
 * Compares the application's upload of a large recording with bare requests that carry as many
 * bytes to the same service, and watches the memory of the main process meanwhile. The recording
 * is a file of equal bytes, entered in the application's database and then sent through its window
 * as a person would. The bare requests run first; after them the last press starts the clock,
 * which stops when the list shows the new state.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { DesktopApi } from '../../bridge';
import es from '../../locales/es.json';
import { startTestService, type TestService } from '../../service/testing';
import { startTavio } from '../../tests/tavio';
import type { Figure } from './figure';
import { residentMegabytes } from './residentMegabytes';
import { signIn } from './writtenAccount';

const MEGABYTE = 1024 * 1024;
const SIZE_MB = 200;
const SAMPLE_EVERY_MS = 20;

/** The way of a long recording to the service. */
export async function measureRecordings(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService({ sampleWorld: true });
  const ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const tavio = await startTavio({ apiOrigin: service.origin, userData });
  try {
    const page = await tavio.page();
    await signIn(page, ana);
    await addLongRecording(page);
    await page.getByRole('link', { name: es.tabs.actas, exact: true }).click();
    // Everything up to the last press is done here, so the time in the dialog does not count as
    // upload.
    const send = await chooseLanguages(page);

    const bareMs = await sendBare(service, ana.token);
    const readMemoryMb = () => residentMegabytes(tavio.process.pid ?? 0);
    // Read right before the press, so that what the window and the dialog needed is part of the
    // baseline.
    const memoryBeforeMb = readMemoryMb();
    let memoryMb = memoryBeforeMb;
    // Keeps the highest sample: 300, 322 and 310 MB give 322, which is within the 330 allowed over
    // a baseline of 300. It starts from the baseline and so never falls below it. A peak shorter
    // than the interval can slip through.
    const sampling = setInterval(() => {
      memoryMb = Math.max(memoryMb, readMemoryMb());
    }, SAMPLE_EVERY_MS);
    const beganAt = performance.now();
    await send();
    await page.getByText(es.actas.list.states.encargada).waitFor({ timeout: 120_000 });
    const uploadMs = performance.now() - beganAt;
    clearInterval(sampling);

    // With 800 ms for the bare requests the upload may take 1600 ms.
    return [
      {
        name: `a recording of ${SIZE_MB} MB goes to the service`,
        value: uploadMs,
        baseline: bareMs,
        unit: 'ms',
        limit: 'at most twice bare requests',
        isKept: uploadMs <= 2 * bareMs,
      },
      {
        name: 'memory of the main process meanwhile, once connected',
        value: memoryMb,
        baseline: memoryBeforeMb,
        unit: 'MB',
        limit: 'at most 30 MB more',
        isKept: memoryMb <= memoryBeforeMb + 30,
      },
    ];
  } finally {
    // The application goes first, while its service and its folder are still there.
    await tavio.quit();
    await service.close();
    rmSync(userData, { recursive: true, force: true });
  }
}

/**
 * Also opens the main process's first connection, though to no avail: reading the certificates that it
 * trusts takes 30 MB for a moment, once in its life and whatever is sent.
 */
async function addLongRecording(page: Page): Promise<void> {
  // Runs in the page and reaches the main process through `desktopApi`. The path goes both into
  // the row and back to this process, so the file written below is the one that the row names. An
  // error thrown here rejects the `evaluate` and ends the measurement.
  const path = await page.evaluate(async () => {
    const { actas, db } = (window as unknown as Window & { desktopApi: DesktopApi }).desktopApi;
    const file = await actas.nuevaGrabacion(1);
    if (!file.success) throw new Error(file.error);
    await db.run(
      `INSERT INTO meeting_recordings (id, file_path, name, created_at, updated_at)
       VALUES (1, ?, 'Larga', 1, 1)`,
      [file.ruta],
    );
    return file.ruta;
  });
  // 200 × 1,048,576 = 209,715,200 bytes, written synchronously, so the file is complete before the
  // application is asked to send it.
  writeFileSync(path, Buffer.alloc(SIZE_MB * MEGABYTE, 7));
  await page.evaluate(async (path) => {
    const { actas } = (window as unknown as Window & { desktopApi: DesktopApi }).desktopApi;
    await actas.subirTrozo(path, 0, 1, 1, 'PATCH', 'none');
  }, path);
}

/** Answers the press that sends the recording. */
async function chooseLanguages(page: Page): Promise<() => Promise<void>> {
  // The match is exact because a name as short as "1" would otherwise fit any button that contains
  // it.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press(es.actas.list.order);
  await press('1');
  await page.getByRole('dialog').getByRole('combobox').selectOption('es');
  await press(es.common.next);
  await page.getByRole('dialog').getByRole('checkbox').check();
  // Handed back unpressed, so that the caller can start its clock first.
  return () => press(es.actas.confirm.send);
}

/** The same bytes in the same chunks, from memory and with nothing around them. */
async function sendBare(service: TestService, token: string): Promise<number> {
  const bytes = SIZE_MB * MEGABYTE;
  // The size is announced beforehand; the service answers with the address and the chunk size that
  // the loop below keeps to.
  const order = { kind: 'audio', filename: 'bare.webm', bytes, sources: ['es'] };
  const { body: job } = await service.request('POST', '/api/jobs', { token, body: order });
  // One buffer serves all chunks and is filled before the clock starts, so that no allocation is
  // timed.
  const body = Buffer.alloc(job.upload.chunk_bytes, 7);
  const beganAt = performance.now();
  // One chunk at a time, each after the answer to the one before. Chunks of 8 MB would make 25
  // requests, the last at offset 192 MB. The last one is sent whole too, so the chunk size has to
  // divide the total.
  for (let offset = 0; offset < bytes; offset += body.length) {
    const headers = { 'X-Offset': String(offset) };
    const answer = await service.request('PATCH', job.upload.url, { token, body, headers });
    if (answer.status !== 200) throw new Error(`The service answered ${answer.status}`);
  }
  return performance.now() - beganAt;
}
