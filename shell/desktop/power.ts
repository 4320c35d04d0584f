import type { PowerControl } from '../desktopShell';
import { type BusObject, type MessageBus, typedRecord } from './messageBus';
import { PORTAL, portalRequest } from './portal';

const SCREEN_SAVER: BusObject = {
  service: 'org.freedesktop.ScreenSaver',
  path: '/org/freedesktop/ScreenSaver',
  interface: 'org.freedesktop.ScreenSaver',
};

export const LOGIN_SERVICE = 'org.freedesktop.login1';

/** The portal's number for "the computer may not count as idle". */
const IDLE = 8;

export function createPowerControl(
  buses: { session: MessageBus; system: MessageBus },
  appName: string,
): PowerControl {
  const { session, system } = buses;
  const blockers = new Map<number, Promise<() => Promise<unknown>>>();
  let blockerCount = 0;

  /** Answers how to let the display sleep again. */
  async function keepAwake(): Promise<() => Promise<unknown>> {
    const reason = appName;
    try {
      const cookie = await session.call<number>(SCREEN_SAVER, 'Inhibit', 'ss', appName, reason);
      return () => session.call(SCREEN_SAVER, 'UnInhibit', 'u', cookie);
    } catch {
      // Second choice: it reports success even where the screen saver has refused.
      const path = await session.call<string>(
        { ...PORTAL, interface: 'org.freedesktop.portal.Inhibit' },
        'Inhibit',
        'sua{sv}',
        '',
        IDLE,
        typedRecord({ reason: ['s', reason] }),
      );
      return () => session.call(portalRequest(path), 'Close');
    }
  }

  const onSleep = (listener: () => void, wanted: boolean) =>
    system.onSignal(
      {
        interface: `${LOGIN_SERVICE}.Manager`,
        member: 'PrepareForSleep',
        service: LOGIN_SERVICE,
      },
      (isBeginning: boolean) => {
        if (isBeginning === wanted) listener();
      },
    );

  return {
    onSuspend: (listener) => onSleep(listener, true),
    onResume: (listener) => onSleep(listener, false),

    startDisplayBlocker() {
      blockerCount++;
      const blocker = keepAwake();
      blocker.catch(() => {}); // a desktop without either service doesn't put the display to sleep
      blockers.set(blockerCount, blocker);
      return blockerCount;
    },
    stopDisplayBlocker(id) {
      const blocker = blockers.get(id);
      blockers.delete(id);
      blocker?.then((release) => release()).catch(() => {});
    },
    isDisplayBlockerStarted: (id) => blockers.has(id),
  };
}
