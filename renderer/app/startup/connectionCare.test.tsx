import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { fakePower, render } from '../../core/testing';
import { useConnectionCare } from './connectionCare';

const power = fakePower();
const steps: string[] = [];
let callsAreBack: (isBack: boolean) => void;
let page: Awaited<ReturnType<typeof render>>;

function Window({ isSignedIn = true }) {
  useConnectionCare(isSignedIn);
  return null;
}

beforeEach(async () => {
  vi.stubGlobal('fetch', async () => new Response());
  vi.stubGlobal('desktopApi', { system: power.system });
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
  power.fallAsleep();
  expect(steps).toEqual(['no calls', 'no messages']);
  for (const tellOfNews of [power.wakeUp, () => window.dispatchEvent(new Event('online'))]) {
    steps.length = 0;
    tellOfNews();
    expect(steps).toEqual(['no calls', 'no messages', 'calls']);
    callsAreBack(false);
    await vi.waitFor(() => expect(steps.slice(3)).toEqual(['messages']));
  }
});

it('begins anew when the computer went back to sleep before the lines were there', async () => {
  power.wakeUp();
  const firstCallsAreBack = callsAreBack;
  power.fallAsleep();
  power.wakeUp();
  steps.length = 0;
  firstCallsAreBack(false);
  callsAreBack(true);
  await vi.waitFor(() => expect(steps).toEqual(['messages']));
});

it('leaves the lines alone once the person has gone', async () => {
  await page.unmount();
  power.wakeUp();
  window.dispatchEvent(new Event('online'));
  expect([steps, power.countListeners()]).toEqual([[], 0]);
});

it('lets no later request wait on a connection from before, also while nobody is signed in', async () => {
  const requests: RequestInit[] = [];
  vi.stubGlobal('fetch', (_address: string, options: RequestInit) => {
    requests.push(options);
    return new Promise(() => {});
  });
  await page.unmount();
  page = await render(<Window isSignedIn={false} />);
  power.wakeUp();
  // The engine keeps six for requests with cookies, and as many for those without.
  expect(requests).toHaveLength(12);
  const isClosed = () => requests.every(({ signal }) => signal?.aborted);
  await vi.waitFor(() => expect(isClosed()).toBe(true), { timeout: 10_000 });
});
