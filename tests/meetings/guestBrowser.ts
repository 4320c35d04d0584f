import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContextOptions, chromium } from 'playwright-core';
import { findEngine } from '../../shell/engine';
import { keepPlayers, writeSpeech } from '../calls/caller';
import { keepClicksApart } from '../tavio';

/** A plain browser, whose person speaks all the time and has never heard of Tavio. */
export async function startGuestBrowser(language: string) {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-guest-'));
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    args: [
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${writeSpeech(folder, language)}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  });
  /** Stops or continues the browser with all its processes, as the computer's sleep does. */
  function signal(name: 'SIGSTOP' | 'SIGCONT'): void {
    const ids = processesOf('-f', folder);
    for (const id of ids) ids.push(...processesOf('-P', id));
    for (const id of ids) process.kill(Number(id), name);
  }

  return {
    /** In a profile of its own. */
    async open(address: string, options: BrowserContextOptions = {}) {
      const context = await browser.newContext(options);
      await context.addInitScript(keepPlayers);
      await context.addInitScript(keepClicksApart);
      await context.addInitScript(beOld);
      const page = await context.newPage();
      await page.goto(address);
      return page;
    },
    fallAsleep: () => signal('SIGSTOP'),
    wakeUp: () => signal('SIGCONT'),
    async quit(): Promise<void> {
      await browser.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** Guests come with browsers that don't know these functions yet. */
function beOld(): void {
  Reflect.deleteProperty(URL, 'canParse');
  for (const name of ['toReversed', 'toSorted', 'toSpliced', 'with']) {
    Reflect.deleteProperty(Array.prototype, name);
  }
}

function processesOf(...found: string[]): string[] {
  try {
    return execFileSync('pgrep', found, { encoding: 'utf8' }).trim().split('\n');
  } catch {
    return [];
  }
}
