import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import spanish from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { type OpenedScreen, openScreen, PATIENCE } from '../../core/testing';
import { blocksService, ContactsStore } from '../../people';
import { BlockedUsersScreen } from './BlockedUsersScreen';

const { bloqueos: texts } = spanish;
const PAGE_SIZE = 3;

let screen: OpenedScreen;
/** Whom the service keeps away. */
let blocked: string[];

beforeAll(() => i18nReady);

beforeEach(async () => {
  blocked = ['ana', 'bea', 'carl', 'dora', 'emil'];
  vi.spyOn(blocksService, 'losBloqueados').mockImplementation(async (pagina = 1) => ({
    bloqueados: blocked
      .slice((pagina - 1) * PAGE_SIZE, pagina * PAGE_SIZE)
      .map((username) => ({ userId: username, username })),
    pagina,
    total: blocked.length,
  }));
  vi.spyOn(blocksService, 'desbloquear').mockImplementation(async (userId) => {
    blocked = blocked.filter((id) => id !== userId);
    return true;
  });
  screen = await openScreen(<BlockedUsersScreen />);
  await eventually('ana', 'bea', 'carl');
});

afterEach(async () => {
  await screen.unmount();
  ContactsStore.setState(ContactsStore.getInitialState(), true);
  vi.restoreAllMocks();
});

const names = () =>
  [...screen.container.querySelectorAll('.blocked-words')].map((words) => words.textContent);
const eventually = (...expected: string[]) =>
  vi.waitFor(() => expect(names()).toEqual(expected), PATIENCE);

it('reads on without leaving out who moved up when others were unblocked', async () => {
  await screen.press(texts.unblock);
  await screen.press(texts.unblock);
  expect(names()).toEqual(['carl']);
  await screen.press(texts.more);
  await eventually('carl', 'dora', 'emil');
  expect(screen.findAll(texts.more)).toEqual([]);
});

it('unblocks one person at a double click', async () => {
  await screen.press(texts.unblock);
  await screen.pressAgain(texts.unblock);
  expect(names()).toEqual(['bea', 'carl']);
});

it('says that nobody is blocked only when there is nobody on the other pages either', async () => {
  for (let count = 0; count < 3; count += 1) await screen.press(texts.unblock);
  expect(screen.text()).not.toContain(texts.empty);
  await screen.press(texts.more);
  await eventually('dora', 'emil');
  for (let count = 0; count < 2; count += 1) await screen.press(texts.unblock);
  expect(screen.text()).toContain(texts.empty);
});

it('starts over when somebody can not be unblocked', async () => {
  await screen.press(texts.more);
  await eventually('ana', 'bea', 'carl', 'dora', 'emil');
  vi.mocked(blocksService.desbloquear).mockResolvedValue(false);
  await screen.press(texts.unblock);
  await eventually('ana', 'bea', 'carl');
  expect(screen.text()).toContain(texts.failed);
});
