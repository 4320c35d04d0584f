import { defineInterface } from 'dbus-native';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { connectToBus, type MessageBus } from './messageBus';
import { LOGIN_SERVICE } from './power';
import { followSessionLock } from './sessionLock';
import { startTestBus, type TestBus } from './testBus';

const SESSION = '/org/freedesktop/login1/session/_32';

let testBus: TestBus;
let bus: MessageBus;
beforeAll(async () => {
  testBus = await startTestBus();
  bus = connectToBus(testBus.address);
});
afterAll(async () => {
  bus.close();
  await testBus.stop();
});

it('tells when the person locks the desktop, and forgets it with the service', async () => {
  const seen: boolean[] = [];
  followSessionLock(bus, (isLocked) => seen.push(isLocked));

  let isLocked = true;
  const manager = defineInterface({
    name: `${LOGIN_SERVICE}.Manager`,
    methods: {
      GetSession: {
        in: { id: 's' },
        out: { session: 'o' },
        handler: ({ id }) => (id === 'auto' ? SESSION : '/nowhere'),
      },
    },
  });
  const session = defineInterface({
    name: `${LOGIN_SERVICE}.Session`,
    properties: { LockedHint: { type: 'b', get: () => isLocked } },
  });
  const login = await testBus.offer(LOGIN_SERVICE, {
    '/org/freedesktop/login1': [manager],
    [SESSION]: [session],
  });
  const change = (now: boolean) => {
    isLocked = now;
    login.emitPropertiesChanged(SESSION, `${LOGIN_SERVICE}.Session`, { LockedHint: now });
  };
  await vi.waitFor(() => expect(seen).toEqual([true]));
  change(false);
  await vi.waitFor(() => expect(seen).toEqual([true, false]));
  change(true);
  await vi.waitFor(() => expect(seen).toEqual([true, false, true]));
  login.connection.end();
  await vi.waitFor(() => expect(seen).toEqual([true, false, true, false]));
});
