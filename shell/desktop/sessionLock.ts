import { type BusObject, type MessageBus, PROPERTIES, readProperty } from './messageBus';
import { LOGIN_SERVICE } from './power';

const MANAGER: BusObject = {
  service: LOGIN_SERVICE,
  path: '/org/freedesktop/login1',
  interface: `${LOGIN_SERVICE}.Manager`,
};

/** Calls back whenever the desktop is locked or unlocked, and at first when it is locked already. */
export function followSessionLock(system: MessageBus, listener: (isLocked: boolean) => void): void {
  let isLocked = false;
  let stopListening = () => {};

  function tell(now: boolean): void {
    if (now === isLocked) return;
    isLocked = now;
    listener(now);
  }

  async function followSession(): Promise<void> {
    // By its process, what the dock has started belongs to no session.
    const path = await system.call<string>(MANAGER, 'GetSession', 's', 'auto');
    const object = { service: LOGIN_SERVICE, path };
    const session: BusObject = { ...object, interface: `${LOGIN_SERVICE}.Session` };
    const read = async () => tell(await readProperty(system, session, 'LockedHint'));
    const change = { ...object, interface: PROPERTIES, member: 'PropertiesChanged' };
    stopListening();
    stopListening = system.onSignal(change, () => {
      read().catch(() => {}); // the session ends
    });
    await read();
  }

  system.followService(LOGIN_SERVICE, (owner) => {
    if (!owner) tell(false);
    else followSession().catch(() => tell(false));
  });
}
