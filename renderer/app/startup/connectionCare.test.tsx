import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import { useConnectionCare } from './connectionCare';

/** What the desktop tells the window, and who listens. */
const power = { sleep: new Set<() => void>(), wake: new Set<() => void>() };
const steps: string[] = [];
let callsAreBack: (isBack: boolean) => void;
let page: Awaited<ReturnType<typeof render>>;

function Window({ isSignedIn = true }) {
  useConnectionCare(isSignedIn);
  return null;
}

const tell = (listeners: Set<() => void>) => {
  for (const listener of listeners) listener();
};
const listenTo = (listeners: Set<() => void>) => (listener: () => void) => {
  listeners.add(listener);
  return () => listeners.delete(listener);
};

beforeEach(async () => {
  vi.stubGlobal('fetch', async () => new Response());
  vi.stubGlobal('desktopApi', {
    system: { onSystemSuspended: listenTo(power.sleep), onSystemResumed: listenTo(power.wake) },
  });
  vi.spyOn(callSocketService, 'disconnect').mockImplementation(() => void steps.push('no calls'));
  vi.spyOn(messagingSocketService, 'disconnect').mockImplementation(
    () => void steps.push('no messages'),
  );
  vi.spyOn(callSocketService, 'forceReconnect').mockImplementation(() => {
    steps.push('calls');
    return new Promise((resolve) => {
      callsAreBack = resolve;
    });
  });
  vi.spyOn(messagingSocketService, 'forceReconnect').mockImplementation(async () => {
    steps.push('messages');
  });
  page = await render(<Window />);
});

afterEach(async () => {
  await page.unmount();
  steps.length = 0;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('hangs up before the computer sleeps, and opens both lines once it is awake or has a network again', async () => {
  tell(power.sleep);
  expect(steps).toEqual(['no calls', 'no messages']);
  for (const tellOfNews of [
    () => tell(power.wake),
    () => window.dispatchEvent(new Event('online')),
  ]) {
    steps.length = 0;
    tellOfNews();
    expect(steps).toEqual(['no calls', 'no messages', 'calls']);
    callsAreBack(false);
    await vi.waitFor(() => expect(steps.slice(3)).toEqual(['messages']));
  }
});

it('begins anew when the computer went back to sleep before the lines were there', async () => {
  tell(power.wake);
  const firstCallsAreBack = callsAreBack;
  tell(power.sleep);
  tell(power.wake);
  steps.length = 0;
  firstCallsAreBack(false);
  callsAreBack(true);
  await vi.waitFor(() => expect(steps).toEqual(['messages']));
});

it('leaves the lines alone once the person has gone', async () => {
  await page.unmount();
  tell(power.wake);
  window.dispatchEvent(new Event('online'));
  expect([steps, power.sleep.size]).toEqual([[], 0]);
});

it('lets no later request wait on a connection from before, also while nobody is signed in', async () => {
  const requests: RequestInit[] = [];
  vi.stubGlobal('fetch', (_address: string, options: RequestInit) => {
    requests.push(options);
    return new Promise(() => {});
  });
  await page.unmount();
  page = await render(<Window isSignedIn={false} />);
  tell(power.wake);
  // The engine keeps six for requests with cookies, and as many for those without.
  expect(requests).toHaveLength(12);
  const isClosed = () => requests.every(({ signal }) => signal?.aborted);
  await vi.waitFor(() => expect(isClosed()).toBe(true), { timeout: 10_000 });
});
