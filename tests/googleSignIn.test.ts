import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import spanish from '../locales/es.json';
import { startTestService, type TestService } from '../service/testing';
import { startTavio, type Tavio } from './tavio';

let folder: string;
let service: TestService;
let tavio: Tavio;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-browser-'));
  // Stands for the person's browser, and notes which address it was given.
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" > "${folder}/opened"\n`);
  chmodSync(join(folder, 'xdg-open'), 0o755);
  service = await startTestService();
  tavio = await startTavio({
    apiOrigin: service.origin,
    env: { PATH: `${folder}:${process.env.PATH}` },
  });
});

afterAll(async () => {
  await tavio.quit();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

/** Agrees at the provider's page, and goes where that sends the browser. */
async function agreeInBrowser(): Promise<string> {
  const note = join(folder, 'opened');
  const readNote = () => existsSync(note) && readFileSync(note, 'utf8');
  await expect.poll(readNote, { timeout: 20_000 }).toMatch(/\n$/);
  const address = readFileSync(note, 'utf8').trim().replace(service.origin, '');
  rmSync(note);
  const body = new URLSearchParams({ email: 'ben@example.org', name: 'Ben', answer: 'continue' });
  const answer = await service.request('POST', address, { body });
  return (await fetch(answer.headers.get('Location') ?? '')).text();
}

it('makes an account with Google only where the consents are given', async () => {
  const page = await tavio.page();
  const googleButton = page.getByRole('button', { name: spanish.google.button });
  await googleButton.click();
  expect(await agreeInBrowser()).toContain(spanish.google.backTitle);
  await page.getByRole('dialog', { name: spanish.legal.needAccountFirstTitle }).waitFor();
  await page.keyboard.press('Enter');

  await page.getByRole('checkbox').first().waitFor();
  for (const box of await page.getByRole('checkbox').all()) await box.check();
  await googleButton.click();
  await agreeInBrowser();
  await page.getByText(spanish.onboarding.title).waitFor();
});
