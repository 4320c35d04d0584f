import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import texts from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { findTraces } from '../findTraces';
import { startTavio, type Tavio } from '../tavio';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const own = texts.phoneNumbers;
const HOLDER = 'Anamaría Luzbella';

let service: TestService;
let ana: TestUser;
let tavio: Tavio;
let userData: string;

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  userData = mkdtempSync(join(tmpdir(), 'tavio-numbers-'));
  tavio = await startTavio({ apiOrigin: service.origin, userData });
});

afterAll(async () => {
  await tavio?.quit();
  await service?.close();
  rmSync(userData, { recursive: true, force: true });
});

async function numbersAtTheService(): Promise<{ number: string }[]> {
  return (await service.request('GET', '/api/phone-numbers', { token: ana.token })).body.data;
}

it('leads from the look for a number over a refused document to its calls, and back', async () => {
  const page = await tavio.page();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const field = (group: string) => page.getByRole('group', { name: group });
  const upload = async (name: string) => {
    const file = { name, mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.7') };
    await page.locator('input[type=file]').setInputFiles(file);
    await page.getByText(own.req.doc.uploaded).waitFor();
  };
  await page.locator('input[type=email]').fill(ana.email);
  await page.locator('input[type=password]').fill(ana.password);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: texts.tabs.phoneNumbers, exact: true }).click();
  await page.getByRole('tab', { name: own.tabs.mine, exact: true }).click();

  await press(own.list.getOne);
  await page.getByRole('button', { name: 'Reino Unido' }).click();
  await page.getByRole('radio', { name: '+44' }).first().check();
  await press(own.continue);
  const holder = field(own.req.labels.contact_info);
  await holder.getByLabel(own.req.parts.name).fill(HOLDER);
  await holder.getByLabel(own.req.parts.phone).fill('0034 611-273-849');
  await upload('DNI caducado.pdf');
  await press(own.continue);
  await press(own.get.confirm);
  await page.getByText(own.get.doneTitle).waitFor();
  await press(own.get.toMyNumbers);

  await press(own.action.correct);
  await page.getByText(own.reason.documents_expired).waitFor();
  await upload('DNI.pdf');
  await press(own.correct.send);
  await page.getByText(own.status.documents_review).waitFor();
  await press(own.back);

  await page.getByRole('button', { name: own.statusShort.active }).click();
  await page.getByRole('radio', { name: own.settings.mode.forward }).check();
  await page.getByLabel(own.settings.forwardTo).fill('+34 600 111 222');
  await press(own.settings.save);
  await page.getByText(own.settings.saved).waitFor();
  expect(await numbersAtTheService()).toMatchObject([{ status: 'active', answer_mode: 'forward' }]);

  const [held] = await numbersAtTheService();
  const confirmation = page.getByLabel(own.release.typeToConfirm.split('{{')[0] ?? '');
  await confirmation.fill(held?.number ?? '');
  await press(own.release.button);
  await press(own.get.toMyNumbers);
  await page.getByText(own.why.title).waitFor();
  expect(await numbersAtTheService()).toMatchObject([{ status: 'released' }]);
});

it('leaves nothing of the papers on the computer, nor in a log', async () => {
  await tavio.quit();
  const personal = {
    name: HOLDER,
    telephone: '611273849',
    'typed telephone': '611-273-849',
    document: 'DNI caducado',
  };
  expect(findTraces(userData, personal)).toEqual([]);
  for (const text of Object.values(personal)) expect(tavio.log()).not.toContain(text);
});
