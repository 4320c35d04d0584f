/*
 * Starts a second engine with the program and switches of the one behind a running Tavio, so that
 * a page can be compared under like conditions. The command line is read from the running browser
 * process, the switches that must differ are replaced, and the engine gets a display of its own.
 * The caller has to call `close`, which ends the process and the display.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { createWindowSystem } from '../../shell/x11';
import { findFreePort, ownFolders } from '../../tests/tavio';
import { connect } from './start';

/** What differs from one engine to the next. */
const OWN_SWITCHES = ['--app=', '--user-data-dir=', '--remote-debugging-'];

export interface SameEngine {
  browser: Browser;
  page: Page;
  close(): Promise<void>;
}

/** Another engine like the one behind Tavio's windows, with one window on this address. */
export async function startSameEngine(
  tavio: Browser,
  folder: string,
  { address, width, height }: { address: string; width: number; height: number },
): Promise<SameEngine> {
  const processes = await readProcesses(tavio);
  const main = processes.find(({ type }) => type === 'browser');
  // The engine writes its command as one line, to be read by people.
  const command = readFileSync(`/proc/${main?.id}/cmdline`, 'utf8').replaceAll('\0', ' ').trim();
  // `/opt/engine --app=x --mute-audio` gives the program `/opt/engine` and the switches `app=x`
  // and `mute-audio`; the dashes lost here are put back below.
  const [program = '', ...switches] = command.split(' --');
  const display = await createWindowSystem({ display: undefined, virtual: 'always' });
  const port = await findFreePort();
  const engine = spawn(
    program,
    [
      ...switches
        .map((name) => `--${name}`)
        .filter((name) => !OWN_SWITCHES.some((own) => name.startsWith(own))),
      `--app=${address}`,
      `--window-size=${width},${height}`,
      `--user-data-dir=${join(folder, 'engine')}`,
      `--remote-debugging-port=${port}`,
    ],
    {
      stdio: 'ignore',
      env: { ...process.env, ...ownFolders(folder), DISPLAY: display?.display },
    },
  );
  // Listens from the start, so that `close` does not wait forever for an engine that has already
  // ended.
  const ended = once(engine, 'exit');
  const browser = await connect(port, engine);
  const [context] = browser.contexts();
  // The window may have opened before the connection or may still be on its way.
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page'));
  if (!page) throw new Error('The engine opened no page');
  await page.context().grantPermissions(['microphone', 'camera']);
  return {
    browser,
    page,
    // The display goes last, once the engine that draws on it has ended.
    async close() {
      await browser.close();
      engine.kill();
      await ended;
      await display?.close();
    },
  };
}

/** In seconds, of all the engine's processes since they began. */
export async function readProcessorTime(browser: Browser): Promise<number> {
  // A running total, so a cost is the difference between two readings: 12.5 after 10 means 2.5 s.
  return (await readProcesses(browser)).reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

async function readProcesses(browser: Browser) {
  const protocol = await browser.newBrowserCDPSession();
  const { processInfo } = await protocol.send('SystemInfo.getProcessInfo');
  await protocol.detach();
  return processInfo;
}
