import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { MASTER_KEY_BYTES, type MasterKey } from './keyStore';
import { type BusObject, type MessageBus, readProperty, typedRecord } from './messageBus';

const SECRETS = 'org.freedesktop.secrets';
const SERVICE: BusObject = {
  service: SECRETS,
  path: '/org/freedesktop/secrets',
  interface: 'org.freedesktop.Secret.Service',
};

const WALLETS: BusObject[] = ['kwalletd6', 'kwalletd5'].map((name) => ({
  service: `org.kde.${name}`,
  path: `/modules/${name}`,
  interface: 'org.kde.KWallet',
}));

const ITEM = 'org.freedesktop.Secret.Item';

/** Path that stands for none. */
const NONE = '/';

/** By these the master key is found again. */
const ATTRIBUTES = { application: 'tavio', purpose: 'master-key' };

/**
 * The key that the desktop's keyring keeps for Tavio, made at the first start. Null without a keyring.
 * What is locked is not lost, so no new key takes its place. Only with `mayAsk` does the desktop ask the
 * person for the keyring's password.
 */
export async function readMasterKey(
  bus: MessageBus,
  { appName, mayAsk }: { appName: string; mayAsk: boolean },
): Promise<MasterKey> {
  if (!(await bus.offers(SECRETS))) {
    const wallet = await startWallet(bus);
    if (wallet !== 'on') return wallet;
  }
  const [, session] = await bus.call<[unknown, string]>(SERVICE, 'OpenSession', 'sv', 'plain', [
    's',
    '',
  ]);

  let found = await search(bus);
  if (found.open.length === 0) {
    const keyring = await bus.call<string>(SERVICE, 'ReadAlias', 's', 'default');
    const locked = found.locked.length > 0 ? found.locked : [keyring].filter((at) => at !== NONE);
    // Some keyrings find nothing while they are locked.
    if (locked.length === 0) return null;
    const isShut = found.locked.length > 0 || (await isLocked(bus, keyring));
    if (!mayAsk && isShut && !(await isOpenWallet(bus, keyring))) return 'locked';
    if (!(await unlock(bus, locked))) return 'locked';
    found = await search(bus);
    if (found.open.length === 0 && found.locked.length === 0 && keyring !== NONE) {
      await create(bus, { keyring, session, appName });
      found = await search(bus);
    }
  }
  return readSecret(bus, session, found.open);
}

const WALLET_START_MS = 1000;
const NEXT_LOOK_MS = 50;

/** KWallet offers secrets only while it runs, and not every login starts it. */
async function startWallet(bus: MessageBus): Promise<'on' | 'off' | null> {
  const wallet = WALLETS.find(({ service }) => bus.canStart(service));
  if (!wallet) return null;
  try {
    // The question starts it.
    if (!(await bus.call<boolean>(wallet, 'isEnabled'))) return 'off';
  } catch (error) {
    // One that is switched off ends without an answer; one that is only slow may hold the key.
    if ((error as Error).name === 'TimeoutError') throw error;
    return 'off';
  }
  const giveUpAtMs = performance.now() + WALLET_START_MS;
  while (performance.now() < giveUpAtMs) {
    if (await bus.offers(SECRETS)) return 'on';
    await wait(NEXT_LOOK_MS);
  }
  return null;
}

/** Items with the master key; one that lies in a locked keyring can't be read. */
async function search(bus: MessageBus): Promise<{ open: string[]; locked: string[] }> {
  const [open, locked] = await bus.call<[string[], string[]]>(
    SERVICE,
    'SearchItems',
    'a{ss}',
    ATTRIBUTES,
  );
  return { open, locked };
}

function isLocked(bus: MessageBus, keyring: string): Promise<boolean> {
  return readProperty(bus, secretObject(keyring, 'Collection'), 'Locked');
}

/** KWallet calls its wallets locked even when they are open, and then unlocks them without a question. */
async function isOpenWallet(bus: MessageBus, keyring: string): Promise<boolean> {
  const name = keyring.split('/').at(-1);
  for (const wallet of WALLETS) {
    // One that doesn't run has no open wallet, and asking would start it.
    if (!(await bus.call<boolean>(BUS, 'NameHasOwner', 's', wallet.service))) continue;
    if (await bus.call<boolean>(wallet, 'isOpen', 's', name)) return true;
  }
  return false;
}

const BUS: BusObject = {
  service: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** False when the person dismissed the desktop's question for the password. */
async function unlock(bus: MessageBus, paths: string[]): Promise<boolean> {
  const [, prompt] = await bus.call<[string[], string]>(SERVICE, 'Unlock', 'ao', paths);
  return answerPrompt(bus, prompt);
}

async function create(
  bus: MessageBus,
  { keyring, session, appName }: { keyring: string; session: string; appName: string },
): Promise<void> {
  const secret = randomBytes(MASTER_KEY_BYTES).toString('base64');
  const [, prompt] = await bus.call<[string, string]>(
    secretObject(keyring, 'Collection'),
    'CreateItem',
    'a{sv}(oayays)b',
    typedRecord({
      [`${ITEM}.Label`]: ['s', appName],
      [`${ITEM}.Attributes`]: ['a{ss}', ATTRIBUTES],
    }),
    [session, Buffer.alloc(0), Buffer.from(secret), 'text/plain'],
    false, // never over a key that another start made meanwhile
  );
  await answerPrompt(bus, prompt);
}

/** Two first starts at the same moment leave two keys: everybody takes the older one. */
async function readSecret(
  bus: MessageBus,
  session: string,
  items: string[],
): Promise<Buffer | null> {
  const dated = await Promise.all(
    items.map(async (path) => {
      const created = await readProperty<bigint>(bus, secretObject(path, 'Item'), 'Created');
      return { path, created };
    }),
  );
  dated.sort(
    (a, b) =>
      Number(a.created - b.created) || a.path.localeCompare(b.path, 'en', { numeric: true }),
  );
  const oldest = dated[0];
  if (!oldest) return null;

  const [, , secret] = await bus.call<[string, Buffer, Buffer]>(
    secretObject(oldest.path, 'Item'),
    'GetSecret',
    'o',
    session,
  );
  const key = Buffer.from(secret.toString(), 'base64');
  if (key.length !== MASTER_KEY_BYTES) throw new Error("The keyring's entry for Tavio is damaged");
  return key;
}

/** Lets the desktop ask the person, where it has to. */
function answerPrompt(bus: MessageBus, path: string): Promise<boolean> {
  if (path === NONE) return Promise.resolve(true);
  const prompt = secretObject(path, 'Prompt');
  return new Promise((resolve, reject) => {
    const stop = bus.onSignal(
      { interface: prompt.interface, member: 'Completed', service: SECRETS, path },
      (isDismissed: boolean) => {
        stop();
        resolve(!isDismissed);
      },
    );
    bus.call(prompt, 'Prompt', 's', '').catch((error) => {
      stop();
      reject(error);
    });
  });
}

function secretObject(path: string, kind: 'Collection' | 'Item' | 'Prompt'): BusObject {
  return { service: SECRETS, path, interface: `org.freedesktop.Secret.${kind}` };
}
