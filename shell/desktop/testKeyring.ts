import { defineInterface } from 'dbus-native';
import type { TestBus } from './testBus';

/** The desktop's keyring, with one collection. */
export async function startTestKeyring(testBus: TestBus, { hasDefault = true } = {}) {
  const items: { path: string; secret: Buffer }[] = [];
  let locked: { password: 'given' | 'refused'; hidesItems?: boolean } | null = null;
  let timesAsked = 0;
  const collection = '/org/freedesktop/secrets/collection/login';
  const prompt = '/org/freedesktop/secrets/prompt/1';

  const itemAt = (path: string) =>
    defineInterface({
      name: 'org.freedesktop.Secret.Item',
      properties: { Created: { type: 't', access: 'read', value: 1_700_000_000 } },
      methods: {
        GetSecret: {
          in: { session: 'o' },
          out: { secret: '(oayays)' },
          handler({ session }) {
            const item = items.find((entry) => entry.path === path);
            if (locked || !item) throw new Error('The keyring is locked');
            return [session, Buffer.alloc(0), item.secret, 'text/plain'];
          },
        },
      },
    });
  const promptObject = defineInterface({
    name: 'org.freedesktop.Secret.Prompt',
    signals: { Completed: { args: { dismissed: 'b', result: 'v' } } },
    methods: {
      Prompt: {
        in: { window: 's' },
        handler() {
          timesAsked += 1;
          const isDismissed = locked?.password === 'refused';
          if (!isDismissed) locked = null;
          setImmediate(() => promptObject.emit.Completed?.(isDismissed, ['s', '']));
        },
      },
    },
  });

  const program = await testBus.offer('org.freedesktop.secrets', {
    [prompt]: [promptObject],
    [collection]: [
      defineInterface({
        name: 'org.freedesktop.Secret.Collection',
        properties: { Locked: { type: 'b', access: 'read', get: () => locked !== null } },
        methods: {
          CreateItem: {
            in: { properties: 'a{sv}', secret: '(oayays)', replace: 'b' },
            out: { item: 'o', prompt: 'o' },
            async handler({ secret }) {
              if (locked) throw new Error('The keyring is locked');
              const path = `${collection}/${items.length + 9}`;
              items.push({ path, secret: secret[2] });
              await program.export(path, itemAt(path));
              return { item: path, prompt: '/' };
            },
          },
        },
      }),
    ],
    '/org/freedesktop/secrets': [
      defineInterface({
        name: 'org.freedesktop.Secret.Service',
        methods: {
          OpenSession: {
            in: { algorithm: 's', input: 'v' },
            out: { output: 'v', session: 'o' },
            handler: () => ({ output: ['s', ''], session: '/session/1' }),
          },
          ReadAlias: {
            in: { name: 's' },
            out: { collection: 'o' },
            handler: () => (hasDefault ? collection : '/'),
          },
          SearchItems: {
            in: { attributes: 'a{ss}' },
            out: { unlocked: 'ao', locked: 'ao' },
            handler() {
              const paths = items.map(({ path }) => path);
              const shown = locked?.hidesItems ? [] : paths;
              return { unlocked: locked ? [] : shown, locked: locked ? shown : [] };
            },
          },
          Unlock: {
            in: { paths: 'ao' },
            out: { unlocked: 'ao', prompt: 'o' },
            handler: ({ paths }) =>
              locked ? { unlocked: [], prompt } : { unlocked: paths, prompt: '/' },
          },
        },
      }),
    ],
  });
  return {
    items,
    timesAsked: () => timesAsked,
    lock(how: typeof locked) {
      locked = how;
    },
  };
}
