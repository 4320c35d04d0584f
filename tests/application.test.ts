import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type DesktopApi, members } from '../bridge';
import { startTestService, type TestService } from '../service/testing';
import { connectToDisplay } from '../shell/x11';
import { startTavio, type Tavio } from './tavio';

/** What these tests note down in the page. */
type TestPage = Window & {
  desktopApi: DesktopApi;
  links: string[];
  hidden: boolean[];
  ticks: number;
};

let service: TestService;
let tavio: Tavio;

beforeAll(async () => {
  service = await startTestService();
  tavio = await startTavio({ apiOrigin: service.origin });
});

afterAll(async () => {
  await tavio.quit();
  await service.close();
});

/** A later start of the same installation, by the desktop or by hand. */
async function startAgain(...args: string[]): Promise<number | null> {
  const second = await startTavio({ apiOrigin: service.origin, userData: tavio.userData, args });
  return new Promise((resolve) => second.process.once('exit', resolve));
}

it('opens a window with its page, its size and its whole bridge', async () => {
  const page = await tavio.page();
  expect(await page.title()).toBe('Tavio');
  expect(await page.evaluate(() => [innerWidth, innerHeight])).toEqual([1280, 800]);
  await expect.poll(readSmallestSize).toEqual([900, 600]);
  const names = await page.evaluate(() =>
    Object.entries((window as unknown as TestPage).desktopApi).map(([name, member]) =>
      typeof member === 'function' ? name : { [name]: Object.keys(member) },
    ),
  );
  expect(names).toEqual(
    Object.entries(members).map(([name, member]) =>
      'kind' in member ? name : { [name]: Object.keys(member) },
    ),
  );
});

it('lets the person choose files, also on a desktop without dialogs of its own', async () => {
  const page = await tavio.page();
  const engine = await page.context().newCDPSession(page);
  await engine.send('Page.enable');
  await engine.send('Page.setInterceptFileChooserDialog', { enabled: true });
  const files = [process.execPath, fileURLToPath(import.meta.url)];
  engine.once('Page.fileChooserOpened', ({ backendNodeId }) =>
    engine.send('DOM.setFileInputFiles', { backendNodeId, files }),
  );
  const answer = await page.evaluate(() =>
    (window as unknown as TestPage).desktopApi.openDocumentDialog({ documents: '', allFiles: '' }),
  );
  expect(answer).toEqual({ success: true, filePaths: files });
  await engine.detach();
});

it('lives on behind its close button, and comes back with a second start', async () => {
  const page = await tavio.page();
  await page.evaluate(() => {
    const test = window as unknown as TestPage;
    test.hidden = [];
    test.desktopApi.onPresenciaEscondida((hidden) => test.hidden.push(hidden));
    test.ticks = 0;
    setInterval(() => {
      test.ticks += 1;
    }, 10);
  });
  await page.close({ runBeforeUnload: true });
  await page.waitForFunction(() => (window as unknown as TestPage).hidden.at(-1) === true, null, {
    polling: 20,
  });
  const ticks = await page.evaluate(() => (window as unknown as TestPage).ticks);
  await page.waitForFunction(
    (before) => (window as unknown as TestPage).ticks > before + 20,
    ticks,
    { polling: 20 },
  );

  expect(await startAgain()).toBe(0);
  await page.waitForFunction(() => (window as unknown as TestPage).hidden.at(-1) === false, null, {
    polling: 20,
  });
});

it('takes a link from a second start, once', async () => {
  const page = await tavio.page();
  await page.evaluate(() => {
    const test = window as unknown as TestPage;
    test.links = [];
    test.desktopApi.deepLinks.onDeepLink((link) => test.links.push(link));
  });
  expect(await startAgain('tavio://meet/123456789')).toBe(0);
  expect(await startAgain('tavio://meet/987654321')).toBe(0);
  await page.waitForFunction(() => (window as unknown as TestPage).links.length === 2);
  expect(await page.evaluate(() => (window as unknown as TestPage).links)).toEqual([
    'tavio://meet/123456789',
    'tavio://meet/987654321',
  ]);
});

it('goes on when nobody reads its output any more', async () => {
  const page = await tavio.page();
  tavio.process.stdout?.destroy();
  tavio.process.stderr?.destroy();
  const state = await page.evaluate(async () => {
    const { autostart } = (window as unknown as TestPage).desktopApi;
    // What is no answer is logged as a warning.
    await autostart.set('maybe' as never);
    await autostart.set('perhaps' as never);
    return autostart.get();
  });
  expect(state).toMatchObject({ available: false });
});

it('says why it can not start, and ends with a failure', async () => {
  const userData = '/dev/null/tavio';
  const failed = await startTavio({ apiOrigin: service.origin, userData });
  const code = await new Promise((resolve) => failed.process.once('exit', resolve));
  expect(code).toBe(1);
  expect(failed.log()).toContain(`can't write to its folder ${userData}`);
});

it('ends whole, and leaves no process behind', async () => {
  const own = `TAVIO_USER_DATA=${tavio.userData}\0`;
  expect(processesWith(own).length).toBeGreaterThan(3);
  expect(await tavio.quit()).toBe(0);
  await expect.poll(() => processesWith(own)).toEqual([]);
});

it('takes an engine along that hangs: whoever was heard through it would still be', async () => {
  const hanging = await startTavio({ apiOrigin: service.origin });
  await hanging.page();
  const frozen = execFileSync('pgrep', ['-f', `user-data-dir=${hanging.userData}`], {
    encoding: 'utf8',
  });
  for (const id of frozen.trim().split('\n')) process.kill(Number(id), 'SIGSTOP');
  const ended = once(hanging.process, 'exit');
  hanging.process.kill('SIGTERM');
  expect(await ended).toEqual([0, null]);
  await expect.poll(() => processesWith(`TAVIO_USER_DATA=${hanging.userData}\0`)).toEqual([]);
  await hanging.quit();
});

/** As the window manager knows it of the only window. */
async function readSmallestSize(): Promise<number[]> {
  const x = await connectToDisplay(tavio.display());
  const [window = 0] = await x.readNumbers(x.root, '_NET_CLIENT_LIST_STACKING');
  const hints = await x.readNumbers(window, 'WM_NORMAL_HINTS');
  x.close();
  return hints.slice(5, 7);
}

/** Every child inherits the environment, wherever it hangs in the tree of processes. */
function processesWith(variable: string): string[] {
  return readdirSync('/proc').flatMap((id) => {
    try {
      const isOurs = readFileSync(`/proc/${id}/environ`, 'latin1').includes(variable);
      return isOurs ? [readFileSync(`/proc/${id}/cmdline`, 'latin1').replaceAll('\0', ' ')] : [];
    } catch {
      return []; // no process, or one that has just ended
    }
  });
}
