import { defineInterface } from 'dbus-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { PowerControl } from '../desktopShell';
import { connectToBus, type MessageBus } from './messageBus';
import { PORTAL } from './portal';
import { createPowerControl, LOGIN_SERVICE } from './power';
import { startTestBus, type TestBus } from './testBus';

let testBus: TestBus;
let bus: MessageBus;
let power: PowerControl;
const seen: string[] = [];

beforeEach(async () => {
  seen.length = 0;
  testBus = await startTestBus();
  bus = connectToBus(testBus.address);
  power = createPowerControl({ session: bus, system: bus }, 'Tavio');
  await bus.isThere();
});

afterEach(async () => {
  bus.close();
  await testBus.stop();
});

it('tells when the computer goes to sleep and when it wakes up', async () => {
  power.onSuspend(() => seen.push('suspend'));
  power.onResume(() => seen.push('resume'));
  const login = defineInterface({
    name: 'org.freedesktop.login1.Manager',
    signals: { PrepareForSleep: { args: { isBeginning: 'b' } } },
  });
  await testBus.offer(LOGIN_SERVICE, { '/org/freedesktop/login1': [login] });
  login.emit.PrepareForSleep?.(true);
  login.emit.PrepareForSleep?.(false);
  await vi.waitFor(() => expect(seen).toEqual(['suspend', 'resume']));
});

it('believes no other account that the computer sleeps', async () => {
  power.onSuspend(() => seen.push('suspend'));
  const manager = { name: 'org.freedesktop.login1.Manager', signals: {} };
  const path = '/org/freedesktop/login1';
  const programs = {
    thief: await testBus.offer('org.example.Thief', {}),
    login: await testBus.offer(LOGIN_SERVICE, {}),
  };
  const signal = { type: 4, path, interface: manager.name, member: 'PrepareForSleep' };
  for (const { connection } of Object.values(programs)) {
    // To this connection alone: no rule of the bus holds that back.
    const destination = bus.ownName();
    connection.message({ ...signal, destination, serial: 99, signature: 'b', body: [true] });
  }
  await vi.waitFor(() => expect(seen).toEqual(['suspend']));
  await bus.offers(LOGIN_SERVICE);
  expect(seen).toEqual(['suspend']);
});

it('keeps the display awake until the blocker is stopped', async () => {
  await testBus.offer('org.freedesktop.ScreenSaver', {
    '/org/freedesktop/ScreenSaver': [
      defineInterface({
        name: 'org.freedesktop.ScreenSaver',
        methods: {
          Inhibit: {
            in: { app: 's', reason: 's' },
            out: { cookie: 'u' },
            handler: ({ app }) => seen.push(`awake for ${app}`) + 40,
          },
          UnInhibit: {
            in: { cookie: 'u' },
            handler: ({ cookie }) => void seen.push(`end ${cookie}`),
          },
        },
      }),
    ],
  });
  const blocker = power.startDisplayBlocker();
  expect(power.isDisplayBlockerStarted(blocker)).toBe(true);
  power.stopDisplayBlocker(blocker);
  expect(power.isDisplayBlockerStarted(blocker)).toBe(false);
  await vi.waitFor(() => expect(seen).toEqual(['awake for Tavio', 'end 41']));
});

it('asks the portal where there is no screen saver service', async () => {
  const request = `${PORTAL.path}/request/1`;
  await testBus.offer(PORTAL.service, {
    [PORTAL.path]: [
      defineInterface({
        name: 'org.freedesktop.portal.Inhibit',
        methods: {
          Inhibit: {
            in: { window: 's', what: 'u', options: 'a{sv}' },
            out: { request: 'o' },
            handler({ what }) {
              seen.push(`awake ${what}`);
              return request;
            },
          },
        },
      }),
    ],
    [request]: [
      defineInterface({
        name: 'org.freedesktop.portal.Request',
        methods: { Close: () => void seen.push('end') },
      }),
    ],
  });
  power.stopDisplayBlocker(power.startDisplayBlocker());
  await vi.waitFor(() => expect(seen).toEqual(['awake 8', 'end']));
});

it('counts a blocker as started where nothing puts the display to sleep', async () => {
  const blocker = power.startDisplayBlocker();
  expect(power.isDisplayBlockerStarted(blocker)).toBe(true);
  power.stopDisplayBlocker(blocker);
  power.stopDisplayBlocker(blocker);
  expect(power.isDisplayBlockerStarted(blocker)).toBe(false);
});
