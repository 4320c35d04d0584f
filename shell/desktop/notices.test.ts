import { defineInterface } from 'dbus-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Notice, NoticeControl, NoticeOptions } from '../desktopShell';
import { connectToBus, type MessageBus } from './messageBus';
import { createNoticeControl, NOTIFICATIONS } from './notices';
import { startTestBus, type TestBus } from './testBus';

let testBus: TestBus;
let bus: MessageBus;
let notices: NoticeControl;

beforeEach(async () => {
  testBus = await startTestBus();
  bus = connectToBus(testBus.address);
  const icon = '/opt/Tavio app/icon.png';
  notices = createNoticeControl(bus, { appName: 'Tavio', icon, desktopEntry: 'tavio' });
  await bus.isThere();
});

afterEach(async () => {
  bus.close();
  await testBus.stop();
});

const message = { title: 'Ana & Luis', body: '1 < 2 & 3', silent: true };

it('shows a notice with its picture and label, and tells of its click and its end', async () => {
  const server = await startServer({ capabilities: ['actions', 'body-markup'] });
  const seen = show({ ...message, openLabel: 'Mostrar Tavio' });
  const [shown] = await server.shown(1);
  expect(shown).toMatchObject({
    app: 'Tavio',
    title: 'Ana & Luis',
    body: '1 &lt; 2 &amp; 3',
    actions: ['default', 'Mostrar Tavio'],
    hints: {
      'suppress-sound': true,
      'desktop-entry': 'tavio',
      'image-path': 'file:///opt/Tavio%20app/icon.png',
    },
  });

  server.emit.ActionInvoked?.(1, 'other');
  server.emit.ActionInvoked?.(1, 'default');
  server.emit.NotificationClosed?.(1, 2);
  await vi.waitFor(() => expect(seen).toEqual(['click', 'close']));
});

it('leaves the text as it is for a server that shows it so', async () => {
  const server = await startServer({ capabilities: ['actions'] });
  show(message);
  expect((await server.shown(1))[0]).toMatchObject({ body: '1 < 2 & 3' });
});

it('hears a click that comes together with the notice itself', async () => {
  const server = await startServer({ capabilities: [], clickAtOnce: true });
  const seen = show(message);
  await server.shown(1);
  await vi.waitFor(() => expect(seen).toEqual(['click', 'close']));
});

it('withdraws a notice, even one that the desktop has not taken yet', async () => {
  const server = await startServer({ capabilities: [] });
  const seen: string[] = [];
  const notice = notices.create(message);
  for (const event of ['shown', 'close'] as const) notice.on(event, () => seen.push(event));
  notice.show();
  notice.close();
  await vi.waitFor(() => expect(seen).toEqual(['shown', 'close']));
  notice.close();
  show(message);
  await server.shown(2);
  expect(server.withdrawn).toEqual([1]);
});

it('withdraws all at once, also those that are only listed, but for those that have gone', async () => {
  const server = await startServer({ capabilities: [] });
  const seen = [message, message, message].map(show);
  await server.shown(3);
  const [expired, dismissed] = [1, 2];
  server.emit.NotificationClosed?.(1, expired);
  server.emit.NotificationClosed?.(2, dismissed);
  await vi.waitFor(() => expect(seen[1]).toEqual(['close']));
  expect(await notices.closeAll()).toBe(2);
  expect(server.withdrawn).toEqual([1, 3]);
  expect(seen).toEqual([['close'], ['close'], ['close']]);
  expect(await notices.closeAll()).toBe(0);
});

it("under GNOME takes an earlier one's place, with its number", async () => {
  const server = await startServer({ name: 'gnome-shell', capabilities: [] });
  const seen: string[] = [];
  const tell = (body: string, inPlaceOf?: Notice) => {
    const notice = notices.create({ ...message, body, inPlaceOf });
    notice.on('click', () => seen.push(`click ${body}`));
    notice.on('close', () => seen.push(`close ${body}`));
    notice.show();
    return notice;
  };
  const first = tell('1');
  // The desktop has not taken the first one yet.
  const second = tell('2', first);
  await vi.waitFor(() => expect(seen).toEqual(['close 1']));
  tell('3', second);
  await vi.waitFor(() => expect(seen).toEqual(['close 1', 'close 2']));
  expect((await server.shown(3)).map(({ replaced }) => replaced)).toEqual([0, 1, 1]);

  // The number is no longer theirs.
  first.close();
  second.close();
  expect(await notices.closeAll()).toBe(1);
  expect(server.withdrawn).toEqual([1]);
  tell('4', second);
  expect((await server.shown(4))[3]).toMatchObject({ replaced: 0 });
  server.emit.ActionInvoked?.(4, 'default');
  await vi.waitFor(() => expect(seen.slice(2)).toEqual(['close 3', 'click 4', 'close 4']));
});

it('on other desktops stands beside an earlier one', async () => {
  const server = await startServer({ name: 'Plasma', capabilities: [] });
  const first = notices.create(message);
  first.show();
  show({ ...message, inPlaceOf: first });
  expect((await server.shown(2)).map(({ replaced }) => replaced)).toEqual([0, 0]);
});

it('can be pressed in the list of a desktop that needs to be told so, and goes with the press', async () => {
  const server = await startServer({ capabilities: ['actions', 'x-kde-display-appname'] });
  show({ ...message, isUrgent: true });
  const [shown] = await server.shown(1);
  expect(shown?.hints).toMatchObject({ resident: true, urgency: 2 });
  server.emit.ActionInvoked?.(1, 'default');
  await vi.waitFor(() => expect(server.withdrawn).toEqual([1]));
});

it('shows the beginning of an endless text, and one that the bus would not take', async () => {
  const server = await startServer({ capabilities: [] });
  show({ ...message, body: `ab\0c${'😀'.repeat(1_000_000)}` });
  const [shown] = await server.shown(1);
  expect(shown?.body).toMatch(/^abc(😀){100,500}…$/u);
});

it('counts notices as closed when their server ends', async () => {
  const server = await startServer({ capabilities: [] });
  const seen = show(message);
  await server.shown(1);
  await server.stop();
  await vi.waitFor(() => expect(seen).toEqual(['close']));
});

it('says that there are none without a server, and reports one that cannot be shown', async () => {
  expect(notices.isSupported()).toBe(false);
  const seen = show(message);
  await vi.waitFor(() => expect(seen).toEqual(['failed']));

  await startServer({ capabilities: [] });
  await vi.waitFor(() => expect(notices.isSupported()).toBe(true));
});

/** What happens to a notice from now on. */
function show(options: NoticeOptions): string[] {
  const seen: string[] = [];
  const notice = notices.create(options);
  notice.on('click', () => seen.push('click'));
  notice.on('close', () => seen.push('close'));
  notice.on('failed', () => seen.push('failed'));
  notice.show();
  return seen;
}

/** The part of a desktop that shows notices, numbered from 1. */
async function startServer(options: {
  capabilities: string[];
  name?: string;
  clickAtOnce?: boolean;
}) {
  const received: Record<string, unknown>[] = [];
  const withdrawn: number[] = [];
  const server = defineInterface({
    name: NOTIFICATIONS.interface,
    signals: {
      ActionInvoked: { args: { id: 'u', action: 's' } },
      NotificationClosed: { args: { id: 'u', reason: 'u' } },
    },
    methods: {
      GetCapabilities: { out: { names: 'as' }, handler: () => options.capabilities },
      GetServerInformation: {
        out: { name: 's', vendor: 's', version: 's', specification: 's' },
        handler: () => ({
          name: options.name ?? '',
          vendor: '',
          version: '',
          specification: '1.2',
        }),
      },
      Notify: {
        in: {
          app: 's',
          replaced: 'u',
          icon: 's',
          title: 's',
          body: 's',
          actions: 'as',
          hints: 'a{sv}',
          lasting: 'i',
        },
        out: { id: 'u' },
        handler(notice) {
          received.push(notice);
          // Right behind the answer, in the same packet.
          const id = notice.replaced || received.length;
          if (options.clickAtOnce)
            process.nextTick(() => server.emit.ActionInvoked?.(id, 'default'));
          return id;
        },
      },
      CloseNotification: {
        in: { id: 'u' },
        handler({ id }) {
          withdrawn.push(id);
          server.emit.NotificationClosed?.(id, 3);
        },
      },
    },
  });
  const program = await testBus.offer(NOTIFICATIONS.service, { [NOTIFICATIONS.path]: [server] });
  return {
    emit: server.emit,
    withdrawn,
    stop: () => program.close(),
    async shown(count: number) {
      await vi.waitFor(() => expect(received).toHaveLength(count));
      return received;
    },
  };
}
