import type { Page } from 'playwright-core';
import type { XTestExtension } from 'x11';
import { type DesktopApi, decodePacket, members, type PagePacket } from '../../bridge';
import spanish from '../../locales/es.json';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { connectToDisplay } from '../../shell/x11';
import { startTavio } from '../../tests/tavio';
import type { Figure } from './figure';

const MESSAGES = 10_000;
/** The page asks for this where the synchronisation begins and ends, and nowhere else meanwhile. */
const BOUNDARY = 'updater:get-version';
/** A person who types fast. */
const KEY_EVERY_MS = 50;
const KEY_PRESSED = 2;
const KEY_RELEASED = 3;
/** On every PC keyboard. */
const SHIFT_KEY = 50;

type DatabaseRequest = [member: keyof DesktopApi['db'], args: unknown[]];
type BenchPage = Window & { desktopApi: DesktopApi; sync: MeasuredSync };

interface MeasuredSync {
  startedAtMs?: number;
  endedAtMs?: number;
  /** What its requests take without it. */
  bareMs?: number;
  /** From each key to the next picture. */
  answersMs: number[];
}

/** Everything that somebody wrote while the person was away, and the window meanwhile. */
export async function measureSync(): Promise<Figure[]> {
  const service = await startTestService();
  try {
    const ana = await service.signUp('ana', { voice_gender: 'female' });
    await writeMessages(service, await service.signUp('bea'), ana);
    // Listening in takes its time, so the run that is listened to is not the one that is measured.
    const requests: DatabaseRequest[] = [];
    await synchronise(service, ana, (page) => recordDatabaseRequests(page, requests));
    const measured = await synchronise(service, ana, (page) => page.evaluate(holdSync, requests));
    const { startedAtMs = 0, endedAtMs = 0, bareMs = 0, answersMs } = measured;
    const syncMs = endedAtMs - startedAtMs;
    const slowestMs = Math.max(...answersMs);
    return [
      {
        name: `${MESSAGES} direct messages synchronised`,
        value: syncMs,
        baseline: bareMs,
        unit: 'ms',
        limit: 'at most twice its bare bridge requests',
        isKept: syncMs <= 2 * bareMs,
      },
      {
        name: `slowest of ${answersMs.length} keys meanwhile, until the next picture`,
        value: slowestMs,
        unit: 'ms',
        limit: 'within 50 ms',
        isKept: slowestMs <= 50,
      },
    ];
  } finally {
    await service.close();
  }
}

async function writeMessages(service: TestService, from: TestUser, to: TestUser): Promise<void> {
  const socket = service.connect('/messaging', from.token);
  const texts = ['Nos vemos mañana a las ocho', 'See you tomorrow at eight', 'Vale', '¿Qué tal?'];
  for (let count = 0; count < MESSAGES; count += 1) {
    const text = `${texts[count % texts.length]} ${count}`;
    const sent = next(socket, 'message_sent');
    socket.emit('send_message', textMessage({ receiver_id: to.id }, text));
    await sent;
  }
}

/** The person signs in on a new computer, and types until everything is there. */
async function synchronise(
  service: TestService,
  { email, password }: TestUser,
  prepare: (page: Page) => Promise<void>,
): Promise<MeasuredSync> {
  const tavio = await startTavio({ apiOrigin: service.origin });
  try {
    const page = await tavio.page();
    await page.getByLabel(spanish.login.email, { exact: true }).fill(email);
    await page.getByLabel(spanish.login.password, { exact: true }).fill(password);
    await page.evaluate(watchSync);
    await prepare(page);
    await page.getByRole('button', { name: spanish.login.loginButton, exact: true }).click();
    let isDone = false;
    const done = page
      .waitForFunction(() => (window as unknown as BenchPage).sync.endedAtMs, null, { timeout: 0 })
      .finally(() => {
        isDone = true;
      });
    const keyboard = await openKeyboard(tavio.display());
    while (!isDone) {
      keyboard.press(SHIFT_KEY);
      await new Promise((resolve) => setTimeout(resolve, KEY_EVERY_MS));
    }
    keyboard.close();
    await done;
    return await page.evaluate(() => (window as unknown as BenchPage).sync);
  } finally {
    await tavio.quit();
  }
}

/** Real keys: those of the debugging protocol wait behind everything that it tells of the page. */
async function openKeyboard(display: string) {
  const x = await connectToDisplay(display);
  const test = await x.ask<XTestExtension>((done) => x.client.require('xtest', done));
  return {
    press(key: number) {
      for (const change of [KEY_PRESSED, KEY_RELEASED]) {
        test.FakeInput(change, key, 0, x.root, 0, 0);
      }
    },
    close: () => x.close(),
  };
}

/** Notes what the page asks of its database while it synchronises. */
async function recordDatabaseRequests(page: Page, requests: DatabaseRequest[]): Promise<void> {
  const protocol = await page.context().newCDPSession(page);
  const names = new Map<string, string>(
    Object.entries(members.db).map(([name, { channel }]) => [channel, name]),
  );
  let isSynchronising = false;
  protocol.on('Network.webSocketFrameSent', ({ response }) => {
    // The sockets to the service are heard, too.
    if (!response.payloadData.includes('"kind":"request"')) return;
    const packet = decodePacket<PagePacket>(response.payloadData).open([]);
    if (packet.kind !== 'request') return;
    if (packet.channel === BOUNDARY) isSynchronising = !isSynchronising;
    const name = names.get(packet.channel) as DatabaseRequest[0] | undefined;
    if (isSynchronising && name) requests.push([name, packet.args]);
  });
  await protocol.send('Network.enable');
}

/** Runs in the page. From the request to the service until the token for the next one is kept. */
function watchSync() {
  const page = window as unknown as BenchPage;
  page.sync = { answersMs: [] };
  const { fetch } = window;
  window.fetch = (...request) => {
    if (String(request[0]).endsWith('/api/sync')) {
      page.sync.startedAtMs = performance.now();
      void page.desktopApi.updater.getVersion();
    }
    return fetch(...request);
  };
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, value) {
    setItem.call(this, key, value);
    if (!key.startsWith('kolo_sync_token')) return;
    page.sync.endedAtMs = performance.now();
    void page.desktopApi.updater.getVersion();
  };
  addEventListener('keydown', ({ timeStamp }) => {
    if (!page.sync.startedAtMs || page.sync.endedAtMs) return;
    requestAnimationFrame(() => page.sync.answersMs.push(performance.now() - timeStamp));
  });
}

/**
 * Runs in the page. First makes the bare requests, in a database that is as empty, while the window
 * shows the same and is typed in the same way.
 */
function holdSync(requests: DatabaseRequest[]) {
  const page = window as unknown as BenchPage;
  const { db } = page.desktopApi;
  const { fetch } = window;
  window.fetch = async (address, options) => {
    if (!String(address).endsWith('/api/sync')) return fetch(address, options);
    await db.openForUser('bare');
    const startedAtMs = performance.now();
    for (const [name, args] of requests) {
      await (db[name] as (...args: unknown[]) => Promise<unknown>)(...args);
    }
    page.sync.bareMs = performance.now() - startedAtMs;
    await db.openForUser('measured');
    // All this may have outlasted the time that the request is given.
    return fetch(address, { ...options, signal: null });
  };
}
