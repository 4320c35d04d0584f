import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import spanish from '../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../service/testing';
import { choose } from './chatMessages';
import { startTavio, type Tavio } from './tavio';

const { avatarPicker, common, groupDetails, groups, login } = spanish;
const GROUP = 'Feria de Lisboa';
const ONE_RED_PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

let service: TestService;
let windows: Tavio[];
let ana: Page;
let ben: Page;

beforeAll(async () => {
  service = await startTestService();
  const [first, second] = [await service.signUp('ana'), await service.signUp('ben')];
  const contact = { userId: second.id };
  await service.request('POST', '/api/contacts', { token: first.token, body: contact });
  const start = () => startTavio({ apiOrigin: service.origin });
  windows = await Promise.all([start(), start()]);
  [ana, ben] = await Promise.all([signIn(windows[0], first), signIn(windows[1], second)]);
});

afterAll(async () => {
  await Promise.all(windows.map((tavio) => tavio.quit()));
  await service.close();
});

async function signIn(tavio: Tavio | undefined, { email, password }: TestUser): Promise<Page> {
  if (!tavio) throw new Error('There is no such window');
  const page = await tavio.page();
  await page.getByLabel(login.email, { exact: true }).fill(email);
  await page.getByLabel(login.password, { exact: true }).fill(password);
  await button(page, login.loginButton).click();
  await button(page, groups.create.title).waitFor();
  return page;
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const inDialog = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true });
const listed = (page: Page) => page.getByRole('listitem').filter({ hasText: GROUP });
const member = (page: Page, name: string) =>
  page
    .getByRole('main')
    .getByRole('listitem')
    .filter({ hasText: `@${name}` });

async function write(page: Page, text: string): Promise<void> {
  await page.getByRole('main').getByRole('textbox').fill(text);
  await page.keyboard.press('Enter');
}

it('begins with a name, a picture and a friend, and is there for both at once', async () => {
  await button(ana, groups.create.title).click();
  await ana.getByLabel(groups.create.groupName).fill(GROUP);
  await button(ana, avatarPicker.changePhoto).click();
  await inDialog(ana, avatarPicker.changePhoto).click();
  const chooser = ana.waitForEvent('filechooser');
  await button(ana, avatarPicker.chooseFromGallery).click();
  const buffer = Buffer.from(ONE_RED_PIXEL, 'base64');
  await (await chooser).setFiles({ name: 'red.png', mimeType: 'image/png', buffer });
  await inDialog(ana, common.save).click();
  await ana.getByRole('button', { name: '@ben' }).click();
  await ana.getByRole('main').getByRole('button', { name: groups.create.create }).click();
  for (const page of [ana, ben]) await listed(page).locator('img').waitFor();

  // Its maker is in its chat already.
  await ana.getByRole('log').waitFor();
  await write(ana, 'Hola, Ben');
  await listed(ben).getByRole('button').first().click();
  await ben.getByRole('main').getByText('Hola, Ben').waitFor();
});

it('obeys its new administrator, also against who made it', async () => {
  for (const page of [ana, ben]) await button(page, GROUP).first().click();
  await member(ben, 'ana').getByText(groupDetails.admin).waitFor();
  expect(await button(ben, groupDetails.removeMember).count()).toBe(0);
  await member(ana, 'ben').getByRole('button', { name: groupDetails.promoteToAdmin }).click();
  await inDialog(ana, groupDetails.promoteToAdmin).click();
  await member(ana, 'ben').getByText(groupDetails.admin).waitFor();

  await button(ben, common.back).click();
  await button(ben, GROUP).first().click();
  await member(ben, 'ana').getByRole('button', { name: groupDetails.removeMember }).click();
  await inDialog(ben, common.delete).click();
  await member(ben, 'ana').waitFor({ state: 'detached' });
  await ana.getByText(groupDetails.notMember).waitFor();

  await button(ana, common.back).click();
  // The screen before says the same.
  await ana.getByRole('log').waitFor();
  await ana.getByRole('main').getByText(groupDetails.notMember).waitFor();
  expect(await ana.getByRole('main').getByRole('textbox').count()).toBe(0);
  // There is nobody left whom a deletion would reach.
  const { deleteOptions } = spanish.chat;
  await choose(ana, 'Hola, Ben', spanish.call.chat.remove);
  await ana.getByRole('button', { name: deleteOptions.deleteForMe }).waitFor();
  const forEveryone = ana.getByRole('button', { name: deleteOptions.deleteForEveryone });
  await forEveryone.waitFor({ state: 'detached' });
});
