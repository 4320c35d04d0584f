/*
 * Keeps the messages of direct conversations and groups in SQLite, with one receipt for each
 * receiver. Marks of delivery and reading go on the receipt first; once no receipt lacks the mark,
 * the message gets it too, and that is what its sender sees. Numbers from nextChange are stamped
 * on messages, receipts and conversations, so that changed and conversationsOf can answer with
 * what is new since a given number. Content is JSON text in the table and an object outside it.
 * Deleted messages stay as emptied rows, so that devices can still hear of the deletion.
 */
import type { DataFile } from './dataFile';
import { firstLink } from './firstLink';

/**
 * Receipts repeat conversation_id and sent_at from the message, so that the partial indexes can
 * find what is read or unread in a conversation by time, without a join. SQLite uses such an index
 * only for queries whose condition implies its WHERE, so the tests on null in the statements below
 * have to stay.
 */
export const MESSAGE_TABLES = `
  -- Direct conversations; that of a group is the group itself.
  CREATE TABLE IF NOT EXISTS conversations (
    id TEXT PRIMARY KEY,
    first_user TEXT NOT NULL,
    second_user TEXT NOT NULL,
    changed INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS conversations_of_first ON conversations (first_user);
  CREATE INDEX IF NOT EXISTS conversations_of_second ON conversations (second_user);
  CREATE TABLE IF NOT EXISTS messages (
    id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    group_id TEXT,
    sender_id TEXT NOT NULL,
    sent_at INTEGER NOT NULL,
    content TEXT NOT NULL,
    delivered_at INTEGER, -- to the last receiver
    read_at INTEGER,      -- by the last receiver
    edited_at INTEGER,
    deleted_at INTEGER,
    created INTEGER NOT NULL,
    changed INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS messages_by_time ON messages (conversation_id, sent_at);
  CREATE INDEX IF NOT EXISTS messages_by_change ON messages (sender_id, changed);
  CREATE TABLE IF NOT EXISTS receipts (
    message_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    sent_at INTEGER NOT NULL,
    delivered_at INTEGER,
    read_at INTEGER,
    changed INTEGER NOT NULL,
    PRIMARY KEY (message_id, user_id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS receipts_by_change ON receipts (user_id, changed);
  CREATE INDEX IF NOT EXISTS undelivered ON receipts (user_id) WHERE delivered_at IS NULL;
  CREATE INDEX IF NOT EXISTS unread ON receipts (conversation_id, user_id, sent_at)
    WHERE read_at IS NULL;
  CREATE INDEX IF NOT EXISTS already_read ON receipts (conversation_id, user_id, sent_at)
    WHERE read_at IS NOT NULL;
`;

/** What the sender wrote, as it came: a peer may send anything here. */
export interface MessageContent {
  type?: unknown;
  text?: unknown;
  replied_to_message_id?: unknown;
  file_id?: unknown;
  file_url?: unknown;
  thumbnail_url?: unknown;
  metadata?: unknown;
  expires_at?: unknown;
  link_preview?: unknown;
}

/**
 * created keeps its first value, while the column changed, which this type leaves out, moves with
 * edits, deletions and marks.
 */
export interface Message {
  id: string;
  conversation_id: string;
  group_id: string | null;
  sender_id: string;
  sent_at: number;
  content: MessageContent;
  /** One's own message: when the last receiver had or read it. Another's: when the viewer did. */
  delivered_at: number | null;
  read_at: number | null;
  edited_at: number | null;
  deleted_at: number | null;
  /** The number of the change that brought the message. */
  created: number;
}

/**
 * As it lies in the table, with content still JSON text.
 */
type Row = Omit<Message, 'content'> & { content: string };
type NewMessage = Pick<
  Message,
  'id' | 'conversation_id' | 'group_id' | 'sender_id' | 'sent_at' | 'content'
>;

export interface Conversation {
  id: string;
  first_user: string;
  second_user: string;
}

export type Messages = ReturnType<typeof createMessages>;

/**
 * Sorting makes the id the same whoever writes first: ('b', 'a') and ('a', 'b') both give 'a_b'.
 */
export function directConversationId(one: string, other: string): string {
  return [one, other].sort().join('_');
}

/**
 * The tables have to exist by now, group_members among them, since the statement changed reads it
 * and preparing fails on an unknown table.
 */
export function createMessages({ database, nextChange }: DataFile) {
  /** A message with the marks that the viewer sees; `receipts` is the viewer's own, if any. */
  const SEEN = `
    SELECT m.id, m.conversation_id, group_id, sender_id, m.sent_at, content, edited_at, deleted_at,
      created,
      CASE sender_id WHEN @user THEN m.delivered_at ELSE r.delivered_at END AS delivered_at,
      CASE sender_id WHEN @user THEN m.read_at ELSE r.read_at END AS read_at`;

  const byId = database.prepare<[string], Row>('SELECT * FROM messages WHERE id = ?');
  // created and changed start with the same number.
  const add = database.prepare(
    `INSERT INTO messages
       (id, conversation_id, group_id, sender_id, sent_at, content, deleted_at, created, changed)
     VALUES
       (@id, @conversation_id, @group_id, @sender_id, @sent_at, @content, @deleted_at, @change, @change)`,
  );
  // Message and receiver are the key, so naming a receiver twice for one message throws.
  const addReceipt = database.prepare(
    `INSERT INTO receipts (message_id, user_id, conversation_id, sent_at, changed)
     VALUES (?, ?, ?, ?, ?)`,
  );
  // For a conversation that exists, only its change number moves.
  const addConversation = database.prepare(
    `INSERT INTO conversations (id, first_user, second_user, changed) VALUES (?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET changed = excluded.changed`,
  );
  const touchConversation = database.prepare('UPDATE conversations SET changed = ? WHERE id = ?');
  const touchConversationsOf = database.prepare(
    'UPDATE conversations SET changed = @change WHERE first_user = @user OR second_user = @user',
  );
  // Keeps the first time of delivery. The receipt's change number stays, so a delivery alone does
  // not bring the message to its receiver again through changed.
  const deliver = database.prepare(
    `UPDATE receipts SET delivered_at = ?
     WHERE message_id = ? AND user_id = ? AND delivered_at IS NULL`,
  );
  // Takes effect once no receipt of the message is without a delivery. With two receivers, the
  // first delivery changes nothing here and the second sets the time. A message that has no
  // receipts left passes the test as well, which forgetUnread relies on.
  const settleDelivery = database.prepare(
    `UPDATE messages SET delivered_at = @now, changed = @change
     WHERE id = @id AND delivered_at IS NULL AND NOT EXISTS (
       SELECT 1 FROM receipts WHERE message_id = @id AND delivered_at IS NULL
     )`,
  );
  const read = database
    .prepare<object, string>(
      `UPDATE receipts
       SET read_at = @now, delivered_at = COALESCE(delivered_at, @now), changed = @change
       WHERE conversation_id = @conversation AND user_id = @user AND read_at IS NULL
         AND sent_at <= @upTo
       RETURNING message_id`,
    )
    .pluck();
  // The same test as in settleDelivery, for reading. The new change number is what brings the mark
  // to the sender.
  const settleReading = database.prepare(
    `UPDATE messages
     SET read_at = @now, delivered_at = COALESCE(delivered_at, @now), changed = @change
     WHERE id = @id AND read_at IS NULL AND NOT EXISTS (
       SELECT 1 FROM receipts WHERE message_id = @id AND read_at IS NULL
     )`,
  );
  const edit = database.prepare(
    'UPDATE messages SET content = ?, edited_at = ?, changed = ? WHERE id = ?',
  );
  // An empty object and not an empty text, as parse needs valid JSON.
  const remove = database.prepare(
    `UPDATE messages SET content = '{}', deleted_at = ?, changed = ? WHERE id = ?`,
  );
  // Leaves out what is deleted already, so that removeAllOf does not give it a new time of
  // deletion.
  const sentBy = database.prepare<[string], Row>(
    'SELECT * FROM messages WHERE sender_id = ? AND deleted_at IS NULL',
  );
  const touchReceipts = database.prepare('UPDATE receipts SET changed = ? WHERE message_id = ?');
  // Receipts already read stay; just those that still hold a message back are dropped.
  const dropUnread = database
    .prepare<[string, string], string>(
      `DELETE FROM receipts WHERE conversation_id = ? AND user_id = ? AND read_at IS NULL
       RETURNING message_id`,
    )
    .pluck();
  // In the order in which the messages arrived here, which can differ from that of sent_at.
  const undelivered = database.prepare<{ user: string }, Row>(
    `${SEEN} FROM receipts r JOIN messages m ON m.id = r.message_id
     WHERE r.user_id = @user AND r.delivered_at IS NULL AND deleted_at IS NULL ORDER BY created`,
  );
  // For each reader, finds the earliest message they have not read, and then the latest read one
  // before it. With 10, 20 and 40 read and 30 unread, the answer is 20. With nothing unread the
  // bound is the largest safe integer, and the answer is 40. If the unread one comes before all
  // that were read, there is no such message and the time is null. Deleted messages do not hold
  // anybody back.
  const readTimes = database.prepare<
    { conversation: string },
    { user_id: string; time: number | null }
  >(
    `SELECT user_id, (
       SELECT MAX(sent_at) FROM receipts
       WHERE conversation_id = @conversation AND user_id = reader.user_id AND read_at IS NOT NULL
         AND sent_at < COALESCE((
           SELECT r.sent_at FROM receipts r JOIN messages m ON m.id = r.message_id
           WHERE r.conversation_id = @conversation AND r.user_id = reader.user_id
             AND r.read_at IS NULL AND m.deleted_at IS NULL
           ORDER BY r.sent_at LIMIT 1
         ), ${Number.MAX_SAFE_INTEGER})
     ) AS time
     FROM (
       SELECT DISTINCT user_id FROM receipts
       WHERE conversation_id = @conversation AND read_at IS NOT NULL
     ) AS reader`,
  );
  const conversationsOf = database.prepare<{ user: string; since: number }, Conversation>(
    `SELECT id, first_user, second_user FROM conversations
     WHERE (first_user = @user OR second_user = @user) AND changed > @since ORDER BY id`,
  );
  // The join is a left one because a sender has no receipt for their own message. The condition
  // then drops messages that this person neither sent nor received, such as those that went to a
  // group without them. Deleted ones are included.
  const inConversation = database.prepare<{ user: string; conversation: string }, Row>(
    `${SEEN} FROM messages m
     LEFT JOIN receipts r ON r.message_id = m.id AND r.user_id = @user
     WHERE m.conversation_id = @conversation AND (sender_id = @user OR r.user_id IS NOT NULL)
     ORDER BY m.sent_at, created`,
  );
  // Two halves: messages received, by the receipt's number, and messages sent, by the message's
  // own. ON 0 never matches, so the second half has an r full of nulls, which lets it share SEEN;
  // for the sender, SEEN takes the marks from m. Messages of a group come only while the person is
  // a member. Order and limit apply to both halves together.
  const changed = database.prepare<{ user: string; since: number; limit: number }, Row>(
    `SELECT * FROM (
       ${SEEN} FROM receipts r JOIN messages m ON m.id = r.message_id
       WHERE r.user_id = @user AND r.changed > @since AND (group_id IS NULL OR EXISTS (
         SELECT 1 FROM group_members
         WHERE group_members.group_id = m.group_id AND user_id = @user AND left_at IS NULL
       ))
       UNION ALL
       ${SEEN} FROM messages m LEFT JOIN receipts r ON 0
       WHERE sender_id = @user AND m.changed > @since
     ) ORDER BY created LIMIT @limit`,
  );
  // A deleted message gives way to the one before it. Among messages sent at the same time, the
  // one that arrived last wins.
  const latest = database.prepare<{ conversation: string; user: string }, Row>(
    `SELECT * FROM messages
     WHERE conversation_id = @conversation AND deleted_at IS NULL AND (sender_id = @user OR EXISTS (
       SELECT 1 FROM receipts WHERE message_id = messages.id AND user_id = @user
     ))
     ORDER BY sent_at DESC, created DESC LIMIT 1`,
  );
  const receivers = database
    .prepare<[string], string>('SELECT user_id FROM receipts WHERE message_id = ?')
    .pluck();
  // Stops at the first hit, as only its existence matters. Deleted messages count too.
  const hasOthers = database
    .prepare<[string, string], number>(
      'SELECT 1 FROM messages WHERE conversation_id = ? AND id <> ? LIMIT 1',
    )
    .pluck();
  // The join is there for deleted_at, as the receipt of a deleted message can stay unread.
  const countUnread = database
    .prepare<[string, string], number>(
      `SELECT COUNT(*) FROM receipts r JOIN messages m ON m.id = r.message_id
       WHERE r.conversation_id = ? AND user_id = ? AND r.read_at IS NULL AND deleted_at IS NULL`,
    )
    .pluck();

  /** The receivers' devices, and the list of conversations, have to hear of it too. */
  function touch(message: Message, change: number): void {
    // Without a new number on the receipts, the message would come up in changed for its sender
    // alone.
    touchReceipts.run(change, message.id);
    // Finds no row for a group, as add puts only direct conversations into this table.
    touchConversation.run(change, message.conversation_id);
  }

  // Message, receipts and conversation share one change number. It is a function of its own
  // because removeAllOf uses it as well.
  function removeMessage(message: Message): void {
    const change = nextChange();
    remove.run(Date.now(), change, message.id);
    touch(message, change);
  }

  return {
    byId(id: string): Message | undefined {
      const row = byId.get(id);
      return row && parse(row);
    },

    // Writes the message first, then a receipt for each receiver, all under one change number. The
    // insert throws if the id is taken, also by a row from addDeleted, so the caller has to look
    // for it before.
    add(message: NewMessage, receivers: string[]): Message {
      const { id, conversation_id, group_id, sender_id, sent_at } = message;
      const change = nextChange();
      const content = JSON.stringify(message.content);
      add.run({ ...message, content, change, deleted_at: null });
      for (const receiver of receivers) {
        addReceipt.run(id, receiver, conversation_id, sent_at, change);
      }
      // A group is its own conversation and needs no row. Without a receiver there would be no
      // second user to name.
      if (!group_id && receivers.length > 0) {
        // Sorted like the parts of directConversationId: sender 'b' and receiver 'a' give first
        // 'a' and second 'b', whoever writes.
        const [first, second] = [sender_id, ...receivers].sort();
        addConversation.run(conversation_id, first, second, change);
      }
      return parse(byId.get(id) as Row);
    },

    /** A deletion can overtake its message: what comes later under this id stays deleted. */
    addDeleted(id: string, senderId: string): void {
      const message = { id, conversation_id: '', group_id: null, sender_id: senderId };
      const now = Date.now();
      // When the message was sent is not known here, but the column may not be null, so the time
      // of deletion fills it. There are no receipts, so no receiver is told of this row.
      add.run({ ...message, sent_at: now, content: '{}', deleted_at: now, change: nextChange() });
    },

    /** Whether this changed anything, and whether every receiver has the message now. */
    markDelivered(id: string, userId: string): { isNew: boolean; toAll: boolean } {
      const now = Date.now();
      // No row changes if the user is no receiver of the message, or has it already.
      const isNew = deliver.run(now, id, userId).changes > 0;
      // Runs only after a new delivery, so a repeated report takes no change number. With two
      // receivers the first gives isNew without toAll, and the second gives both.
      const toAll = isNew && settleDelivery.run({ id, now, change: nextChange() }).changes > 0;
      return { isNew, toAll };
    },

    /** Everything up to that time is read. Answers whether anything was unread. */
    markRead(conversation: string, user: string, upTo: number): boolean {
      const now = Date.now();
      const change = nextChange();
      const ids = read.all({ conversation, user, upTo, now, change });
      // Ends before the conversation is touched, so that reading again does not make it look
      // changed.
      if (ids.length === 0) return false;
      // Each message is tested by itself: in a group, some may now be read by all while others
      // still wait for somebody.
      for (const id of ids) settleReading.run({ id, now, change });
      touchConversation.run(change, conversation);
      return true;
    },

    // The caller passes the message as stored, since its conversation_id tells which conversation
    // to touch.
    edit(message: Message, content: MessageContent, editedAt: number): void {
      const change = nextChange();
      edit.run(JSON.stringify(content), editedAt, change, message.id);
      touch(message, change);
    },

    remove: removeMessage,

    removeAllOf(userId: string): void {
      // The whole list is read before the first removal. Each message gets a change number of its
      // own.
      for (const row of sentBy.all(userId)) removeMessage(parse(row));
    },

    /** Nobody waits any more for someone who left the group. */
    forgetUnread(groupId: string, userId: string): void {
      const now = Date.now();
      const change = nextChange();
      // Dropping a receipt can complete a message. If A has read it and B leaves without doing so,
      // both marks are set now. If A merely received it, only the delivery is settled, and the
      // reading still waits for A.
      for (const id of dropUnread.all(groupId, userId)) {
        settleDelivery.run({ id, now, change });
        settleReading.run({ id, now, change });
      }
    },

    undelivered: (user: string) => undelivered.all({ user }).map(parse),

    /**
     * Up to which message, by its sending time, each person has read all of the conversation. One that
     * was long on its way comes above others that they have read.
     */
    readTimes: (conversation: string): Record<string, number> =>
      Object.fromEntries(
        readTimes
          .all({ conversation })
          .flatMap(({ user_id, time }) => (time === null ? [] : [[user_id, time]])),
      ),

    /** Direct conversations; `since` leaves out those in which nothing changed after it. */
    conversationsOf: (user: string, since = 0) => conversationsOf.all({ user, since }),

    /** A person's name or picture changed, and so did their conversations' looks. */
    touchConversationsOf: (user: string) =>
      touchConversationsOf.run({ user, change: nextChange() }),

    inConversation: (conversation: string, user: string) =>
      inConversation.all({ user, conversation }).map(parse),
    changed: (user: string, since: number, limit: number) =>
      changed.all({ user, since, limit }).map(parse),

    /** To whom a message went. */
    receivers: (id: string) => receivers.all(id),
    // A deleted message still counts as another one, so emptying a conversation does not make its
    // next message the first.
    isFirst: ({ conversation_id: conversation, id }: Message) =>
      hasOthers.get(conversation, id) === undefined,

    /** The latest that this person may see. */
    latest(conversation: string, user: string): Message | undefined {
      const row = latest.get({ conversation, user });
      return row && parse(row);
    },
    countUnread: (conversationId: string, userId: string) =>
      countUnread.get(conversationId, userId) as number,
  };
}

/** The card of a link goes with it; that of the new one names its page. */
export function correctText(
  content: MessageContent,
  text: string,
): MessageContent & { text: string } {
  // The text may be of any type, as content can come from a peer, so the old one is made a string
  // before the search.
  const link = firstLink(text);
  // The same link keeps its card, with whatever it holds, when only the words around it change.
  if (link === firstLink(String(content.text ?? ''))) return { ...content, text };
  const domain = link && URL.canParse(link) && new URL(link).hostname.replace(/^www\./, '');
  // Without a link, or with one that does not parse, null replaces the old card, which would
  // otherwise stay with a text it no longer fits.
  return { ...content, text, link_preview: domain ? { url: link, domain } : null };
}

/**
 * Turns a stored row into a message. Throws if content is not valid JSON, which is why deleted
 * rows hold an empty object.
 */
function parse(row: Row): Message {
  return { ...row, content: JSON.parse(row.content) };
}
