/*
 * Plays a few made-up people: it stores them as users, has those who are online read messages and
 * pick up calls, and names hosts for group calls and meetings. `welcome` writes the contacts and
 * past conversations of a new account straight into the data. Both sides rest on `people`, which
 * ties each sample person to their stored user and has to be filled before the handlers use it.
 * Delayed reactions go through `later`, so that `close` can cancel those still waiting.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Calls } from '../calls';
import { findCheckout } from '../checkout';
import { type Data, directConversationId, type Message, type User } from '../data';
import { drawLandscape, drawPortrait, type Landscape } from '../drawing';
import type { Meetings } from '../meetings';
import { type Conversations, fileAddress, findPhrase } from '../messaging';
import type { Events, PresenceBook } from '../sockets';
import { LONG_CONVERSATION } from './longConversation';
import { CHLOE, MARTA, NIA, OMAR, SAMPLE_PEOPLE, type SamplePerson } from './people';
import { readScript } from './script';

const DAY_MS = 24 * 3_600_000;
const MINUTE_MS = 60_000;
/** As long as somebody needs to read a line, and to type one. */
const READING_TIME_MS = 400;
const TYPING_TIME_MS = 900;
const PICKING_UP_TIME_MS = 3000;
const FILMS = join(findCheckout(), 'service', 'sampleWorld', 'films');

/**
 * `null` stands for the new account itself, which thereby has a line of its own in the group.
 */
const GROUP_TALK: [person: SamplePerson | null, text: string][] = [
  [MARTA, 'Buenos días'],
  [NIA, 'Good morning'],
  [MARTA, 'He abierto este grupo para que no se nos olvide nada del viaje.'],
  [NIA, "Yes, I think that's a wonderful idea."],
  [null, '¡Muchas gracias!'],
  [MARTA, '¿A qué hora quedamos?'],
  [OMAR, 'لا أعرف بعد، سأخبرك الليلة.'],
  [NIA, 'It has been raining here since this morning.'],
  [MARTA, 'Hasta mañana'],
];

const MEETING_TALK: [person: SamplePerson, text: string][] = [
  [MARTA, 'Buenos días'],
  [CHLOE, 'Quel plaisir de te lire !'],
  [MARTA, 'Gracias a ti, de verdad.'],
];

interface Needs {
  data: Data;
  conversations: Conversations;
  calls: Calls;
  meetings: Meetings;
  presence: PresenceBook;
  events: Events;
}

/** A few people whom the service plays, so that a new account has somebody to write to. */
export function createSampleWorld(needs: Needs) {
  const { data, conversations, calls, meetings, presence, events } = needs;
  const { users, contacts, groups, messages, files, pictures, together } = data;
  const timers = new Set<NodeJS.Timeout>();

  // Somebody already stored under the username is taken as they are, so a restart on the same data
  // doesn't add them twice.
  const people = new Map(
    SAMPLE_PEOPLE.map((person) => [person, users.byUsername(person.username) ?? add(person)]),
  );
  // The keys are the person objects themselves: a copy with the same fields wouldn't be found and
  // would give an empty id.
  const idOf = (person: SamplePerson) => people.get(person)?.id ?? '';
  for (const [person, { id }] of people) {
    if (person.isOnline) presence.announce(id, 'sample-world', { isOnline: true, active: true });
  }

  conversations.onMessage((message, receivers) => {
    for (const [person, { id }] of people) {
      // Being offline means that a message is neither delivered nor read.
      if (!receivers.includes(id) || !person.isOnline) continue;
      conversations.markDelivered(id, message.id);
      later(READING_TIME_MS, () => {
        conversations.markRead(id, message.id);
        // Chloe alone answers, and in a group even she only reads. Her answer comes 1300 ms after
        // the message at the earliest: 400 for reading and 900 for typing.
        if (person === CHLOE && !message.group_id) answer(message);
      });
    }
  });

  calls.direct.onRinging((call) => {
    const { id, username } = call.callee.user;
    // The call knows the stored user, not the sample person, so they are matched by id. The films
    // are recorded for online people only, which is another reason to ask for `isOnline` before
    // `filmOf` is called.
    const isThere = [...people].some(([person, { id: other }]) => person.isOnline && id === other);
    if (!isThere) return;
    later(PICKING_UP_TIME_MS, () => calls.direct.acceptBySample(call, filmOf(username)));
  });

  // Marta's groups are those that every new account finds.
  calls.group.setHosts((groupId) => {
    const marta = people.get(MARTA);
    const speakers = [marta, people.get(NIA)].flatMap((one) => one ?? []);
    // With an unknown group and no Marta both sides would be undefined and count as equal; that is
    // why `marta` is asked for once more below.
    const isOurs = groups.byId(groupId)?.created_by === marta?.id;
    return marta && isOurs ? { starter: marta, speakers } : null;
  });

  // Marta has to stay first: `invite` lets the first of these hold the meeting, and hosts are
  // given only to meetings that Marta organizes.
  const talkers = [MARTA, CHLOE].flatMap((person) => people.get(person) ?? []);
  // Read once and kept for all meetings. A missing film therefore throws here, while the sample
  // world is being created.
  const hosts = talkers.map((user) => ({ user, film: filmOf(user.username) }));
  meetings.setHosts((meeting) => (meeting.organizer_id === idOf(MARTA) ? hosts : []));

  return {
    /** Contacts, a group, a meeting and an old friendship for an account that was just made. */
    welcome(user: User): void {
      together(() => {
        for (const { id } of people.values()) contacts.add(user.id, id);
        writeLongConversation(user);
        writeGroupTalk(user);
        invite(user);
        const greeting = findPhrase('Hola, ¿cómo estás?', CHLOE.preferred_language) ?? '';
        // Dated one minute back, later than the long conversation and the group talk, and left
        // unread because `isRead` isn't given.
        write(user, CHLOE, { text: greeting, sentAt: Date.now() - MINUTE_MS });
      });
    },

    close(): void {
      for (const timer of timers) clearTimeout(timer);
    },
  };

  // `face` and `isOnline` are taken out because they aren't part of the stored profile; the face
  // becomes the picture instead.
  function add({ face, isOnline: _, ...profile }: SamplePerson): User {
    const picture = pictures.add('image/png', drawPortrait(face));
    return users.add({ ...profile, picture_id: picture });
  }

  function filmOf(username: string | null): Buffer {
    return readFileSync(join(FILMS, `${username}.ivf`));
  }

  /** A meeting that has begun, in which two people talk with one another. */
  function invite(user: User): void {
    const [marta, ...others] = talkers;
    if (!marta) return;
    const meeting = meetings.hold(marta, others, 'Café entre idiomas');
    data.meetings.putPerson(meeting.id, user.id, { user_id: user.id });
    for (const [index, [person, text]] of MEETING_TALK.entries()) {
      const id = randomUUID();
      // The lines lie a minute apart, the first at the very start of the meeting, and are marked
      // as read for the new account straight away.
      data.meetingChats.add({
        id,
        meeting_id: meeting.id,
        sender_id: idOf(person),
        sent_at: meeting.starts_at + index * MINUTE_MS,
        content: { text, message_type: 'text' },
      });
      data.meetingChats.markRead(id, user.id);
    }
  }

  function later(delayMs: number, work: () => void): void {
    const timer = setTimeout(() => {
      // Removed before the work runs, so the set holds only timers that `close` still has to
      // cancel. The work may call `later` again, as the answer after reading does.
      timers.delete(timer);
      work();
    }, delayMs);
    timers.add(timer);
  }

  // Whoever sent the message is the reader of the answer, hence the new name for `sender_id`.
  function answer({ sender_id: readerId, content }: Message): void {
    const typing = { user_id: idOf(CHLOE), username: CHLOE.username };
    events.messaging([readerId], 'user_typing', typing);
    later(TYPING_TIME_MS, () => {
      // Typing ends before the answer is sent, and also when no answer can be sent.
      events.messaging([readerId], 'user_stop_typing', typing);
      const author = people.get(CHLOE);
      const text = findPhrase(chooseAnswer(String(content.text ?? '')), CHLOE.preferred_language);
      const record = { id: randomUUID(), type: 'text', text, sent_at: Date.now() };
      const sending = author && conversations.send(author, { ...record, receiver_id: readerId });
      // Only what `send` has accepted is passed on.
      if (sending?.ok) conversations.relay(sending.message);
    });
  }

  function writeLongConversation(user: User): void {
    const lines = readScript(LONG_CONVERSATION);
    // All ids are made in advance because a line names the one it answers by its index in the
    // script, which is turned into an id below.
    const ids = lines.map(() => randomUUID());
    // Yesterday at 19:12 in the time zone of the server; `daysAgo` counts back from there, so 0
    // means yesterday.
    const lastEvening = new Date(Date.now() - DAY_MS).setHours(19, 12, 0, 0);
    for (const [index, line] of lines.entries()) {
      // For `daysAgo` 3 the shift is 3 * 47 = 141 minutes, so that day's talk begins at 16:51
      // instead of 19:12. The remainder keeps the shift under ten hours. Within a day the lines
      // follow every 2.3 minutes.
      const day = lastEvening - line.daysAgo * DAY_MS;
      // Some days they talk earlier than on others.
      const start = day - ((line.daysAgo * 47) % 600) * MINUTE_MS;
      // The last line alone isn't marked as read.
      write(user, MARTA, {
        id: ids[index],
        isOwn: line.isOwn,
        text: line.text,
        sentAt: start + line.indexInDay * 2.3 * MINUTE_MS,
        picture: line.picture,
        answers: line.answers === null ? undefined : ids[line.answers],
        isRead: index < lines.length - 1,
      });
    }
  }

  function write(user: User, friend: SamplePerson, line: Line): void {
    // Without `isOwn` the friend is the sender and the new account the receiver.
    const [sender, receiver] = line.isOwn ? [user.id, idOf(friend)] : [idOf(friend), user.id];
    const message = {
      id: line.id ?? randomUUID(),
      conversation_id: directConversationId(sender, receiver),
      group_id: null,
      sender_id: sender,
      sent_at: Math.round(line.sentAt),
      content: {
        type: line.picture ? 'image' : 'text',
        text: line.text,
        replied_to_message_id: line.answers,
        ...(line.picture && attachPicture(line.picture, user)),
      },
    };
    messages.add(message, [receiver]);
    // Goes by conversation and time rather than by message id, and comes after the message has
    // been added.
    if (line.isRead) messages.markRead(message.conversation_id, receiver, message.sent_at);
  }

  /** Drawn once, and shared with every account that comes. */
  function attachPicture(name: Landscape, reader: User) {
    const file = { name: `${name}.png`, type: 'image/png' };
    // One fixed owner for `find` and `add`: if they differed, the picture wouldn't be found again
    // and would be drawn for each account.
    const owner = idOf(MARTA);
    const fileId =
      files.find(file.name, owner) ?? files.add({ ...file, content: drawLandscape(name) }, [owner]);
    // The file is added with Marta as its only holder, so every reader needs a share, also the one
    // for whom it was drawn.
    files.share(fileId, reader.id);
    const metadata = { filename: file.name, mime_type: file.type };
    return { file_id: fileId, file_url: fileAddress(fileId), metadata };
  }

  function writeGroupTalk(user: User): void {
    const group = groups.add({
      name: 'Viaje a Lisboa',
      description: 'Trenes, mapas y pasteles',
      picture_id: null,
      created_by: idOf(MARTA),
    });
    // Marta comes first so that `slice(1)` leaves her out of the joining: she is already named as
    // the creator.
    const members = [idOf(MARTA), idOf(NIA), idOf(OMAR), user.id];
    for (const id of members.slice(1)) groups.join(group.id, id, 'member');
    const start = Date.now() - 3 * 3_600_000;
    for (const [index, [person, text]] of GROUP_TALK.entries()) {
      const sender = person ? idOf(person) : user.id;
      // Begins three hours ago with four minutes between lines, so the ninth and last is 2 hours
      // and 28 minutes old.
      const sentAt = start + index * 4 * MINUTE_MS;
      const place = { conversation_id: group.id, group_id: group.id };
      const content = { type: 'text', text };
      const receivers = members.filter((id) => id !== sender);
      messages.add(
        { id: randomUUID(), sender_id: sender, sent_at: sentAt, content, ...place },
        receivers,
      );
      // Done for each receiver, not just the new account, so the talk is read on all sides.
      for (const receiver of receivers) messages.markRead(group.id, receiver, sentAt);
    }
  }
}

/**
 * What `write` needs for one direct message. `answers` is a message id here, not an index as in
 * the script, and a missing `id` is replaced by a random one.
 */
interface Line {
  id?: string;
  isOwn?: boolean;
  text: string;
  sentAt: number;
  picture?: Landscape | null;
  answers?: string;
  isRead?: boolean;
}

/** One of the phrases that can be translated, fitting what was written as far as that is simple. */
function chooseAnswer(text: string): string {
  const spanish = findPhrase(text, 'es') ?? '';
  // Comes before the question mark is looked for: "Hola, ¿cómo estás?" has one too, but should be
  // answered as a greeting.
  if (/^(Hola|Buenos)/.test(spanish)) return '¡Qué alegría leerte!';
  if (spanish === 'Muchas gracias') return 'Gracias a ti, de verdad.';
  // Looks at the text as it was written, so it also works for questions that aren't known phrases.
  // The wide question mark is the one used in Chinese and Japanese.
  if (/[?？]/.test(text)) return 'Todavía no lo sé, te lo digo esta noche.';
  const others = [
    'Sí, me parece una idea estupenda.',
    'Cuéntame más cuando tengas un rato.',
    'Aquí llueve desde esta mañana.',
  ];
  // The length decides, so the same text gets the same answer each time: 10 characters give 10 % 3
  // = 1, the second phrase.
  return others[text.length % others.length] ?? '';
}
