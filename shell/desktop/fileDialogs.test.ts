import { type MessageBus as Client, defineInterface } from 'dbus-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { DialogControl, ShellWindow } from '../desktopShell';
import { createFileDialogs } from './fileDialogs';
import { connectToBus, type MessageBus } from './messageBus';
import { PORTAL } from './portal';
import { startTestBus, type TestBus } from './testBus';

const parent = {} as ShellWindow;
const fallback: DialogControl = {
  open: async () => ['/from/fallback'],
  save: async () => '/from/fallback',
};
const pictures = { filters: [{ name: 'Pictures', extensions: ['jpg'] }], multiple: true };

let testBus: TestBus;
let bus: MessageBus;
let dialogs: DialogControl;

beforeEach(async () => {
  testBus = await startTestBus();
  bus = connectToBus(testBus.address);
  dialogs = createFileDialogs(bus, { appName: 'Tavio', nativeWindowId: () => 0x2a, fallback });
});

afterEach(async () => {
  bus.close();
  await testBus.stop();
});

it('attaches the dialog to its window and answers the chosen paths', async () => {
  const portal = await startPortal([0, { uris: ['as', ['file:///home/ana/la%20foto.jpg']] }]);
  expect(await dialogs.open(parent, pictures)).toEqual(['/home/ana/la foto.jpg']);
  expect(await dialogs.save(parent, { defaultName: 'foto.jpg', filters: [] })).toBe(
    '/home/ana/la foto.jpg',
  );
  expect(portal.asked).toMatchObject([
    {
      window: 'x11:2a',
      options: { multiple: true, filters: [['Pictures', [[0, '*.[jJ][pP][gG]']]]] },
    },
    { window: 'x11:2a', options: { current_name: 'foto.jpg' } },
  ]);
});

it('leaves out a file whose name is no text, and takes the others', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const uris = ['file:///home/ana/caf%E9.txt', 'file:///home/ana/caf%C3%A9.txt'];
  await startPortal([0, { uris: ['as', uris] }]);
  expect(await dialogs.open(parent, pictures)).toEqual(['/home/ana/café.txt']);
});

it('answers null when the person cancels', async () => {
  await startPortal([1, {}]);
  expect(await dialogs.open(parent, pictures)).toBeNull();
  expect(await dialogs.save(parent, { defaultName: 'a', filters: [] })).toBeNull();
});

it('leaves the dialog to the fallback where the desktop has none', async () => {
  expect(await dialogs.open(parent, pictures)).toEqual(['/from/fallback']);
  const withoutBus = createFileDialogs(connectToBus(''), {
    appName: 'Tavio',
    nativeWindowId: () => null,
    fallback,
  });
  expect(await withoutBus.save(parent, { defaultName: 'a', filters: [] })).toBe('/from/fallback');
});

it('fails when the portal ends while its dialog is open', async () => {
  const portal = await startPortal(null);
  const choice = dialogs.open(parent, pictures);
  await vi.waitFor(() => expect(portal.asked).toHaveLength(1));
  await portal.program.close();
  await expect(choice).rejects.toThrow();
});

it('finds files whatever the case of their ending, and saves them with just this one', async () => {
  const portal = await startPortal([1, {}]);
  const filters = [{ name: 'Audio', extensions: ['mp3', '*'] }];
  await dialogs.open(parent, { filters, multiple: false });
  await dialogs.save(parent, { filters, defaultName: 'a.mp3' });
  const patterns = (found: string) => ({
    options: {
      filters: [
        [
          'Audio',
          [
            [0, found],
            [0, '*'],
          ],
        ],
      ],
    },
  });
  expect(portal.asked).toMatchObject([patterns('*.[mM][pP]3'), patterns('*.mp3')]);
});

/** The desktop's portal, where each dialog ends in the same way; null leaves it open. */
async function startPortal(answer: [outcome: number, results: object] | null) {
  const asked: Record<string, unknown>[] = [];
  const dialog = {
    in: { window: 's', title: 's', options: 'a{sv}' },
    out: { request: 'o' },
    handler(
      args: { options: { handle_token: string } },
      { sender = '' }: { sender?: string },
    ): string {
      asked.push(args);
      const owner = sender.slice(1).replaceAll('.', '_');
      const request = `${PORTAL.path}/request/${owner}/${args.options.handle_token}`;
      if (answer) {
        const [outcome, results] = answer;
        program.sendSignal(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', [
          outcome,
          Object.entries(results),
        ]);
      }
      return request;
    },
  };
  const program: Client = await testBus.offer(PORTAL.service, {
    [PORTAL.path]: [
      defineInterface({
        name: 'org.freedesktop.portal.FileChooser',
        methods: { OpenFile: dialog, SaveFile: dialog },
      }),
    ],
  });
  return { asked, program };
}
