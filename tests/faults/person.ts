import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DesktopApi } from '../../bridge';
import type { TestUser } from '../../service/testing';
import { startTavio, type Tavio } from '../tavio';
import { openLine } from './line';
import type { Stores } from './pagesWithStores';

type Inside = Window & { stores: Stores; desktopApi: DesktopApi };

export type Person = Awaited<ReturnType<typeof createPerson>>;

/** Somebody with a computer, a line to the service, and the application. */
export async function createPerson(user: TestUser, serviceOrigin: string, program: string) {
  const userData = mkdtempSync(join(tmpdir(), `tavio-${user.username}-`));
  const line = await openLine(serviceOrigin);
  let tavio: Tavio;

  /** Runs a function in the main window. */
  async function inWindow<Value, Argument>(
    run: (inside: Inside, argument: Argument) => Value,
    argument?: Argument,
  ): Promise<Awaited<Value>> {
    const page = await tavio.page();
    const call = `(${run})(window, ${JSON.stringify(argument ?? null)})`;
    return page.evaluate(call) as Promise<Awaited<Value>>;
  }

  async function start(): Promise<void> {
    tavio = await startTavio({ apiOrigin: line.origin, userData, program });
    await (await tavio.page()).waitForFunction(() => 'stores' in window);
  }

  /** Before the window knows that nobody is signed in, it would take a sign-in back. */
  async function seeSignInForm(): Promise<void> {
    await (await tavio.page()).locator('form').waitFor();
  }

  await start();
  await seeSignInForm();
  await inWindow(async ({ stores, desktopApi }, { email, password }) => {
    const isIn = await stores.session.AuthStore.getState().login(email, password);
    if (!isIn) throw new Error('Not signed in');
    // The session is kept a moment later. Killed before that, the person would have to sign in again.
    for (;;) {
      const kept = await desktopApi.persistentStore.get('auth-storage');
      if (kept.success && JSON.stringify(kept.data)?.includes('"isAuthenticated":true')) return;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }, user);

  return {
    id: user.id,
    name: user.username,
    line,
    inWindow,
    start,
    fallAsleep: () => tavio.fallAsleep(),
    wakeUp: () => tavio.wakeUp(),
    async kill(): Promise<void> {
      const ended = once(tavio.process, 'exit');
      tavio.process.kill('SIGKILL');
      await ended;
      await tavio.quit();
    },
    async leave(): Promise<void> {
      await tavio.quit();
      line.close();
      rmSync(userData, { recursive: true, force: true });
    },
  };
}
