import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { startTestService } from '../../service/testing';
import { buildWithStores } from './pagesWithStores';
import { createPerson, type Person } from './person';

/** Computers may need it that have much to do; idle ones never wait for it. */
const PATIENCE_MS = 30_000;

const FAULTS = ['killed', 'cut off', 'unheard', 'asleep', 'without a service'] as const;
const DEEDS = ['sends', 'sends', 'sends', 'reads', 'leaves', 'corrects', 'deletes'] as const;

export interface Trial {
  /** What happened, for who has to find out why. */
  story: string;
  /** Empty when both windows hold what the service holds. */
  problems: string[];
}

/** Two people who write to each other while their computers and lines fail. */
export async function createFaultTrials() {
  const build = await buildWithStores();
  const service = await startTestService();
  const ana = await service.signUp('ana', { preferred_language: 'es' });
  const bea = await service.signUp('beatriz', { preferred_language: 'en' });
  const chatId = [ana.id, bea.id].sort().join('_');
  const people = await Promise.all(
    [ana, bea].map((user) => createPerson(user, service.origin, build.program)),
  );
  let texts = 0;

  /** Begins something, and doesn't wait for its end: that is when things go wrong. */
  async function act(person: Person, random: () => number): Promise<string> {
    const deed = DEEDS[Math.floor(random() * DEEDS.length)] ?? 'sends';
    const otherId = person.id === ana.id ? bea.id : ana.id;
    texts += 1;
    const what = await person.inWindow(
      async ({ stores, desktopApi }, { deed, chatId, otherId, text, back }) => {
        const store = stores.conversations.useMessagesStore.getState();
        if (deed === 'sends') void store.sendMessage(otherId, text);
        if (deed === 'leaves') store.setCurrentConversation(null);
        if (deed === 'reads') {
          store.setCurrentConversation({ id: chatId, user_id: otherId, username: '' });
          void store.loadMessages(chatId);
          void store.markConversationAsRead(chatId);
        }
        if (!['corrects', 'deletes'].includes(deed)) return deed === 'sends' ? text : '';
        const own = await desktopApi.db.all(
          `SELECT id, text FROM messages
          WHERE is_local = 1 AND send_status = 'sent' AND deleted_at IS NULL
          ORDER BY sent_at DESC LIMIT 1 OFFSET ?`,
          [back],
        );
        const message = own.success ? own.data[0] : undefined;
        if (!message) return 'nothing';
        const id = String(message.id);
        if (deed === 'deletes') void store.deleteMessageForEveryone(id);
        if (deed === 'corrects') {
          // Whoever is told that it failed tries again.
          void (async () => {
            for (let tries = 10; tries > 0; tries -= 1) {
              if (await store.editMessage(id, `${message.text}*`)) return;
              await new Promise((resolve) => setTimeout(resolve, 300));
            }
          })();
        }
        return String(message.text);
      },
      { deed, chatId, otherId, text: `text ${texts}`, back: Math.floor(random() * 3) },
    );
    return `${person.name} ${deed} ${what}`.trim();
  }

  /** What the chat looks like in the person's window, and to the service for the same person. */
  async function compare(person: Person): Promise<string[]> {
    const token = person.id === ana.id ? ana.token : bea.token;
    const answer = await service.request('POST', '/api/sync', { token, body: { sync_token: '*' } });
    const there: string[] = answer.body.messages
      .filter(({ is_deleted }: { is_deleted: boolean }) => !is_deleted)
      .map((message: Record<string, unknown>) => {
        const marks = [message.delivered_at, message.read_at].map((time) => (time ? 1 : 0));
        return `${message.sent_at} ${message.id} "${message.text}" ${marks}`;
      });
    const here = await person.inWindow(async ({ desktopApi }) => {
      const rows = await desktopApi.db.all(
        `SELECT *, COALESCE(NULLIF(send_status, 'sent'), '') AS fault FROM messages
        WHERE deleted_at IS NULL`,
        [],
      );
      if (!rows.success) return ['nothing'];
      return rows.data.map(
        (row) => `${row.sent_at} ${row.id} "${row.text}" ${[row.delivered, row.read]}${row.fault}`,
      );
    });
    return [
      ...there.filter((line) => !here.includes(line)).map((line) => `${person.name} lacks ${line}`),
      ...here.filter((line) => !there.includes(line)).map((line) => `${person.name} has ${line}`),
    ];
  }

  /** Ends as soon as all agree. */
  async function findProblems(): Promise<string[]> {
    const deadline = performance.now() + PATIENCE_MS;
    for (;;) {
      const problems = (await Promise.all(people.map(compare))).flat();
      if (problems.length === 0 || performance.now() > deadline) return problems;
      await wait(100);
    }
  }

  return {
    /** The seed decides what everybody does, and what befalls whom. */
    async run(seed: number): Promise<Trial> {
      const random = randomFrom(seed);
      const pick = <Item>(list: readonly Item[]) =>
        list[Math.floor(random() * list.length)] as Item;
      const story: string[] = [];
      const live = async (awake: Person[]) => {
        for (let deeds = random() * 5; deeds > 0; deeds -= 1) {
          story.push(await act(pick(awake), random));
          if (random() < 0.5) await wait(random() * 100);
        }
      };

      for (let faults = 0; faults < 2; faults += 1) {
        await live(people);
        const victim = pick(people);
        const others = people.filter((person) => person !== victim);
        const fault = pick(FAULTS);
        story.push(`(${victim.name} is ${fault})`);
        if (fault === 'killed') {
          await victim.kill();
          await live(others);
          await victim.start();
        } else if (fault === 'asleep') {
          victim.fallAsleep();
          await live(others);
          await victim.wakeUp();
        } else if (fault === 'without a service') {
          await service.restart(() => live(people));
        } else {
          victim.line.set(fault === 'cut off' ? 'cut' : 'deaf');
          await live(people);
          const diesOfIt = random() < 0.3;
          if (diesOfIt) await victim.kill();
          victim.line.set('open');
          if (diesOfIt) await victim.start();
        }
        story.push('(back)');
      }
      return { story: story.join(', '), problems: await findProblems() };
    },

    async close(): Promise<void> {
      for (const person of people) await person.leave();
      await service.close();
      build.remove();
    },
  };
}

/** The same numbers from 0 to 1 for the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [times = 100, firstSeed = 1] = process.argv.slice(2).map(Number);
  const trials = await createFaultTrials();
  let failures = 0;
  for (let seed = firstSeed; seed < firstSeed + times; seed += 1) {
    const { story, problems } = await trials.run(seed);
    if (problems.length > 0) failures += 1;
    console.log(`${seed}\t${problems.length > 0 ? `${story}\n${problems.join('\n')}` : 'agreed'}`);
  }
  await trials.close();
  console.log(`${times} trials, ${failures} after which not all held the same`);
  process.exit(failures > 0 ? 1 : 0);
}
