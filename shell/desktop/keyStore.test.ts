import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createKeyStore } from './keyStore';
import { connectToBus, type MessageBus } from './messageBus';
import { readMasterKey } from './secretService';
import { startTestBus, type TestBus } from './testBus';
import { startTestKeyring } from './testKeyring';

describe('with a master key', () => {
  const openStore = async (key = Buffer.alloc(32, 7)) => {
    const store = createKeyStore(async () => key);
    await store.open({ mayAsk: false });
    return store;
  };

  it('gives back what it has encrypted, and never the same bytes twice', async () => {
    const store = await openStore();
    for (const text of ['', 'una frase con ñ y 💬', 'x'.repeat(100_000)]) {
      const bytes = store.encrypt(text);
      expect(store.decrypt(bytes)).toBe(text);
      expect(store.encrypt(text)).not.toEqual(bytes);
    }
  });

  it('refuses bytes that are damaged, cut off or of another key', async () => {
    const store = await openStore();
    const bytes = store.encrypt('secret');
    for (let at = 0; at < bytes.length; at++) {
      const damaged = Uint8Array.from(bytes);
      damaged[at] = (damaged[at] ?? 0) ^ 1;
      expect(() => store.decrypt(damaged)).toThrow();
    }
    expect(() => store.decrypt(bytes.subarray(0, bytes.length - 1))).toThrow();
    expect(() => store.decrypt(new Uint8Array(5))).toThrow();
    const other = await openStore(Buffer.alloc(32, 8));
    expect(() => other.decrypt(bytes)).toThrow();
  });
});

it('waits only so long for the master key, and still takes one that comes later', async () => {
  let answer = (_key: Buffer) => {};
  const read = () => new Promise<Buffer>((resolve) => (answer = resolve));
  const store = createKeyStore(read, { longestLookMs: 1 });
  const opened = vi.fn();
  store.onOpened(opened);
  expect(await store.open({ mayAsk: false })).toBe(false);
  // A silent keyring is no missing one: what it encrypted may still be read.
  expect(store.isLocked()).toBe(true);
  answer(Buffer.alloc(32));
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  expect(store.isAvailable()).toBe(true);
});

it('counts as missing for good, not as locked, once the desktop has said that there is none', async () => {
  vi.useFakeTimers();
  const store = createKeyStore(async () => null, { longestLookMs: 5 });
  await store.open({ mayAsk: false });
  await vi.advanceTimersByTimeAsync(20);
  // The program that keeps it may still be starting.
  expect([store.isLocked(), store.isMissing()]).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect([store.isLocked(), store.isMissing()]).toEqual([false, true]);
  vi.useRealTimers();
});

describe("with the desktop's keyring", () => {
  let testBus: TestBus;
  let bus: MessageBus;

  beforeEach(async () => {
    testBus = await startTestBus();
    bus = connectToBus(testBus.address);
  });

  afterEach(async () => {
    bus.close();
    await testBus.stop();
  });

  const openStore = async (mayAsk = true) => {
    const store = createKeyStore((options) => readMasterKey(bus, { appName: 'Tavio', ...options }));
    await store.open({ mayAsk });
    return store;
  };

  it('makes one key and finds it again at the next start', async () => {
    const keyring = await startTestKeyring(testBus);
    const bytes = (await openStore()).encrypt('secret');
    expect((await openStore()).decrypt(bytes)).toBe('secret');
    expect(keyring.items).toHaveLength(1);
  });

  it('settles on one key when two first starts come at the same moment', async () => {
    await startTestKeyring(testBus);
    const [one, other] = await Promise.all([openStore(), openStore()]);
    expect(other.decrypt(one.encrypt('secret'))).toBe('secret');
  });

  it('lets the person unlock a locked keyring, and makes no new key when that is refused', async () => {
    const keyring = await startTestKeyring(testBus);
    const bytes = (await openStore()).encrypt('secret');

    keyring.lock({ password: 'refused' });
    const refused = await openStore();
    expect([refused.isAvailable(), refused.isLocked()]).toEqual([false, true]);
    expect(() => refused.encrypt('x')).toThrow();
    expect(keyring.items).toHaveLength(1);

    keyring.lock({ password: 'given' });
    expect((await openStore()).decrypt(bytes)).toBe('secret');
  });

  it.each([false, true])(
    'asks the person only when told to (a keyring that hides its entries: %s)',
    async (hidesItems) => {
      const keyring = await startTestKeyring(testBus);
      const bytes = (await openStore()).encrypt('secret');
      keyring.lock({ password: 'given', hidesItems });
      const store = await openStore(false);
      expect([store.isLocked(), keyring.timesAsked()]).toEqual([true, 0]);
      expect(await store.open({ mayAsk: true })).toBe(true);
      expect(store.decrypt(bytes)).toBe('secret');
      expect([store.isLocked(), keyring.timesAsked()]).toEqual([false, 1]);
    },
  );

  it.each([true, false])(
    "starts the desktop's wallet, whose keyring comes a moment later (switched on: %s)",
    async (isEnabled) => {
      const withWallet: MessageBus = {
        ...bus,
        canStart: (service) => service === 'org.kde.kwalletd6',
        async call<Answer>(...request: Parameters<MessageBus['call']>) {
          if (request[1] !== 'isEnabled') return bus.call<Answer>(...request);
          if (!isEnabled) throw new Error('It disconnected without replying');
          setTimeout(startTestKeyring, 100, testBus);
          return true as Answer;
        },
      };
      const store = createKeyStore((options) =>
        readMasterKey(withWallet, { appName: 'Tavio', ...options }),
      );
      await store.open({ mayAsk: false });
      expect([store.isAvailable(), store.isMissing()]).toEqual([isEnabled, !isEnabled]);
    },
  );

  it('is not available without a keyring', async () => {
    const without = await openStore();
    expect([without.isAvailable(), without.isLocked()]).toEqual([false, false]);
    const keyring = await startTestKeyring(testBus, { hasDefault: false });
    expect((await openStore()).isAvailable()).toBe(false);
    expect(keyring.items).toEqual([]);
  });
});
