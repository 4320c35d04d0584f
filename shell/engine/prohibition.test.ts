import { expect, it } from 'vitest';
import type { DevTools } from './devTools';
import { findProhibition } from './prohibition';

const page = (url: string, attached = false) => ({ targetId: url, url, attached });
const own = 'http://tavio.localhost/index.html?window=1';

it.each([
  ['a window that is being driven', [page(own, true)], 'Not allowed', null],
  ['a window that is only just there', [page(own)], undefined, null],
  ['a window that closes again', [page(own)], 'No target with given id found', null],
  ["a company's own page", [page('chrome-extension://abc/hello.html')], 'Not allowed', null],
  ['no window yet', [], undefined, null],
  ['a window that nobody may drive', [page(own)], 'Not allowed', 'DeveloperToolsAvailability'],
  ['a forced sign-in', [page('chrome://profile-picker/?startup')], undefined, 'BrowserSignin'],
])('knows %s from the others', async (_case, targetInfos, refusal, policy) => {
  const open = new Set<string>();
  const session = (sessionId?: string) => ({
    async send(name: string, params?: { sessionId: string }) {
      if (name === 'Target.getTargets') return { targetInfos };
      if (name === 'Target.attachToBrowserTarget') open.add('trial');
      if (name === 'Target.detachFromTarget') open.delete(params?.sessionId ?? '');
      if (name !== 'Target.attachToTarget') return { sessionId: 'trial' };
      // On the connection itself a page would pass for a window that has just opened.
      expect(sessionId).toBe('trial');
      if (refusal) throw new Error(`${name}: ${refusal}`);
      return {};
    },
  });
  expect(await findProhibition({ ...session(), session } as unknown as DevTools)).toBe(policy);
  expect([...open]).toEqual([]);
});
