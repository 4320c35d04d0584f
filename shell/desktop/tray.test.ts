import { type MessageBus as Client, defineInterface } from 'dbus-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Tray } from '../desktopShell';
import { connectToBus, type MessageBus } from './messageBus';
import { startTestBus, type TestBus } from './testBus';
import { createTrayControl, TRAY_WATCHER } from './tray';

let testBus: TestBus;
let bus: MessageBus;
let tray: Tray;

beforeEach(async () => {
  testBus = await startTestBus();
  bus = connectToBus(testBus.address);
  tray = createTrayControl(bus, 'Tavio').create({ isTemplate: false });
  tray.setTooltip('Tavio - Activo');
});

afterEach(async () => {
  vi.useRealTimers();
  bus.close();
  await testBus.stop();
});

it('shows its icon and tooltip in a panel that starts late, and again when that restarts', async () => {
  await bus.isThere();
  const panel = await startPanel();
  const item = await panel.firstItem();
  expect(await item.properties()).toMatchObject({
    Id: 'Tavio',
    Status: 'Active',
    ItemIsMenu: false,
    Menu: '/MenuBar',
    ToolTip: ['', [], 'Tavio - Activo', ''],
    IconPixmap: [[16, 16, expect.any(Buffer)]],
  });

  await panel.stop();
  const nextPanel = await startPanel();
  await nextPanel.firstItem();

  await testBus.restart();
  const lastPanel = await startPanel();
  await lastPanel.firstItem();
});

it('tells of clicks and of double clicks', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const seen: string[] = [];
  tray.onClick(() => seen.push('click'));
  tray.onDoubleClick(() => seen.push('double'));
  const item = await (await startPanel()).firstItem();

  await item.call('Activate', 'ii', 0, 0);
  vi.advanceTimersByTime(2_000);
  await item.call('Activate', 'ii', 0, 0);
  await item.call('Activate', 'ii', 0, 0);
  await vi.waitFor(() => expect(seen).toEqual(['click', 'click', 'click', 'double']));
});

it('offers a menu whose entries act, and tells the panel of new texts only', async () => {
  const seen: string[] = [];
  const setTexts = (show: string, quit: string) =>
    tray.setMenu([
      { label: show, click: () => seen.push(show) },
      'separator',
      { label: quit, click: () => seen.push(quit) },
    ]);
  setTexts('Mostrar Tavio', 'Salir');
  const panel = await startPanel();
  const item = await panel.firstItem();

  const labels = async () => {
    const [revision, [, , children]] = await item.menu('GetLayout', 'iias', 0, -1, []);
    return { revision, entries: children.map(([, properties]: [number, object]) => properties) };
  };
  const { revision, entries } = await labels();
  expect(entries).toEqual([{ label: 'Mostrar Tavio' }, { type: 'separator' }, { label: 'Salir' }]);

  await item.menu('EventGroup', 'a(isvu)', [
    [0, 'opened', ['s', ''], 0],
    [1, 'clicked', ['s', ''], 0],
  ]);
  await item.menu('Event', 'isvu', 3, 'clicked', ['s', ''], 0);
  await vi.waitFor(() => expect(seen).toEqual(['Mostrar Tavio', 'Salir']));

  setTexts('Mostrar Tavio', 'Salir');
  setTexts('Show_Tavio', 'Quit');
  await vi.waitFor(() => expect(panel.newMenus).toEqual([revision + 1]));
  expect((await labels()).entries[0]).toEqual({ label: 'Show__Tavio' });
});

/** A panel that shows tray icons. */
async function startPanel() {
  const items: { owner: string; path: string }[] = [];
  const newMenus: number[] = [];
  const program: Client = await testBus.offer(TRAY_WATCHER.service, {
    [TRAY_WATCHER.path]: [
      defineInterface({
        name: TRAY_WATCHER.interface,
        methods: {
          RegisterStatusNotifierItem: {
            in: { path: 's' },
            handler: ({ path }, { sender = '' }) => void items.push({ owner: sender, path }),
          },
        },
      }),
    ],
  });
  await program.addMatch("type='signal',interface='com.canonical.dbusmenu'");
  program.connection.on('message', (message) => {
    if (message.member === 'LayoutUpdated') newMenus.push(Number(message.body?.[0]));
  });

  return {
    newMenus,
    stop: () => program.close(),
    async firstItem() {
      const { owner, path } = await vi.waitUntil(() => items[0]);
      const ask = (at: string, on: string, member: string, signature: string, body: unknown[]) =>
        program.invoke({
          destination: owner,
          path: at,
          interface: on,
          member,
          signature,
          body,
        });
      return {
        properties: () =>
          ask(path, 'org.freedesktop.DBus.Properties', 'GetAll', 's', [
            'org.kde.StatusNotifierItem',
          ]),
        call: (member: string, signature: string, ...body: unknown[]) =>
          ask(path, 'org.kde.StatusNotifierItem', member, signature, body),
        menu: (member: string, signature: string, ...body: unknown[]) =>
          ask('/MenuBar', 'com.canonical.dbusmenu', member, signature, body),
      };
    },
  };
}
