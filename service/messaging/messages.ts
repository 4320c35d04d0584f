/*
 * Takes in messages, stores them and tells everyone concerned over the messaging socket. A new
 * message passes send, which checks and stores it, and then relay, which sends it out; send alone
 * notifies nobody. Later events such as delivery, reading, editing and removal look the message up
 * again by its id and work out anew who has to hear of it. The stored data is the shared state,
 * and its writes run inside together before the matching event goes out. The HTTP call at the end
 * offers each edit to the meeting chat first and to these conversations second.
 */
import {
  type Contacts,
  correctText,
  type Data,
  directConversationId,
  type Files,
  type Groups,
  type Message,
  type MessageContent,
  type Messages,
  type User,
  type Users,
} from '../data';
import { isRecord, ok, type Router, refuse } from '../http';
import type { MeetingChat, Visitors } from '../meetings';
import type { Events } from '../sockets';

/** Far more than anybody types, and still quick for everyone who receives it. */
const MAX_CONTENT_LENGTH = 1_000_000;
/**
 * Ids come from the sending client, so send bounds their length before it looks them up or stores
 * them.
 */
const MAX_ID_LENGTH = 64;
/**
 * A message from the future would stay the last one of its chat. Clocks that differ less harm nobody, and
 * a sender whose time was changed would not recognise it in what others have read.
 */
const MAX_AHEAD_MS = 60_000;
/**
 * Whatever else a client puts into its record is dropped by pickContent, so a field has to be
 * listed here before it is stored or passed on.
 */
const CONTENT_FIELDS = [
  'type',
  'text',
  'replied_to_message_id',
  'file_id',
  'file_url',
  'thumbnail_url',
  'metadata',
  'expires_at',
  'link_preview',
] as const;

interface Needs {
  users: Users;
  contacts: Contacts;
  groups: Groups;
  messages: Messages;
  files: Files;
  together: Data['together'];
  events: Events;
  /** Shows people who just got to know each other who is there. */
  introduce(newcomer: string, others: string[]): void;
}

/**
 * A repeated message is a success with isNew false. A failure has no message to look at, so
 * isGroup tells the caller which kind of conversation was meant.
 */
type Sending =
  { ok: true; message: Message; isNew: boolean } | { ok: false; isGroup: boolean; error: string };

export type Conversations = ReturnType<typeof createConversations>;

/** What happens to messages between their sender and everyone who may read them. */
export function createConversations(needs: Needs) {
  const { users, contacts, groups, messages, files, together, events, introduce } = needs;
  // As this is a set, a function registered twice is still called once per message.
  const listeners = new Set<(message: Message, receivers: string[]) => void>();

  /** Where a message goes, or why it can't go there. */
  function findTarget(sender: User, record: Record<string, unknown>) {
    // Meeting messages are refused here even when they also name a group or a receiver, which is
    // why this test comes first.
    if (record.conversation_type === 'meeting' || record.meeting_id) return 'meeting_not_found';
    if (typeof record.group_id === 'string') {
      const group = groups.byId(record.group_id);
      if (!group || !groups.member(group.id, sender.id)) return 'not_in_group';
      const members = groups.members(group.id).map(({ user_id }) => user_id);
      const others = members.filter((id) => id !== sender.id);
      // This can come back shorter than the list of members. The message is stored all the same,
      // and the sender gets no error that would give a block away.
      const receivers = contacts.reached(sender.id, others);
      return { conversationId: group.id, groupId: group.id, receivers };
    }
    const receiver = users.byId(String(record.receiver_id));
    // Writing to oneself ends with the same error as writing to somebody unknown.
    if (!receiver || receiver.id === sender.id) return 'receiver_not_found';
    const conversationId = directConversationId(sender.id, receiver.id);
    const receivers = contacts.reached(sender.id, [receiver.id]);
    return { conversationId, groupId: null, receivers };
  }

  // Works out who, apart from the sender, hears about a stored message. A direct message keeps to
  // the receivers stored with it. A group message goes to the members of this moment, so somebody
  // who joined later learns of an edit and somebody who left doesn't.
  function receiversOf(message: Message): string[] {
    const { id: messageId, group_id: groupId, sender_id: senderId } = message;
    const received = messages.receivers(messageId).filter((id) => id !== senderId);
    if (!groupId) return received;
    const members = groups.members(groupId).map(({ user_id }) => user_id);
    const others = members.filter((id) => id !== senderId);
    // The only other one may have blocked its sender.
    return others.length === 1 ? others.filter((id) => received.includes(id)) : others;
  }

  /** Only its sender can change a message, and only as long as they belong to its conversation. */
  function mayChange(userId: string, message: Message): boolean {
    // A deleted message stays as it is, even for its sender. Direct messages have no group_id and
    // so need no membership.
    if (message.sender_id !== userId || message.deleted_at !== null) return false;
    return message.group_id === null || groups.member(message.group_id, userId) !== undefined;
  }

  /** A message as it travels over the messaging socket. */
  function toWire(message: Message) {
    const { group_id: groupId, sender_id: senderId, conversation_id: conversationId } = message;
    // The id of a direct conversation is both user ids joined by an underscore: in 'a_b', sent by
    // 'a', the receiver is 'b'. This works only as long as user ids contain no underscore
    // themselves.
    const target = groupId
      ? { group_id: groupId, group_name: groups.byId(groupId)?.name }
      : { receiver_id: conversationId.split('_').find((id) => id !== senderId) };
    // The content comes first so that the fields below win if it ever holds one of the same name.
    return {
      ...message.content,
      id: message.id,
      conversation_type: groupId ? 'group' : 'direct',
      sender_id: senderId,
      sender_username: users.byId(senderId)?.username ?? '',
      sent_at: message.sent_at,
      ...target,
    };
  }

  return {
    toWire,

    /** Called with every new message, once it is on its way. */
    onMessage(listener: (message: Message, receivers: string[]) => void): void {
      listeners.add(listener);
    },

    /** Keeps the first message of an id: a repeat only shows that its acknowledgement got lost. */
    send(sender: User, record: Record<string, unknown>): Sending {
      const isGroup = record.conversation_type === 'group' || typeof record.group_id === 'string';
      const fail = (error: string): Sending => ({ ok: false, isGroup, error });
      const { id, sent_at: sentAt } = record;
      if (typeof id !== 'string' || id === '' || id.length > MAX_ID_LENGTH) return fail('bad_id');
      if (typeof sentAt !== 'number' || !Number.isFinite(sentAt)) return fail('bad_time');
      // Looked up before the target is checked, so a repeat is acknowledged even if the sender has
      // left the group since. The stored message is returned, and whatever differs in the repeat
      // is ignored.
      const known = messages.byId(id);
      if (known) {
        if (known.sender_id !== sender.id) return fail('duplicate_id');
        return { ok: true, message: known, isNew: false };
      }
      const target = findTarget(sender, record);
      if (typeof target === 'string') return fail(target);
      const content = pickContent(record);
      // Measures the whole content as JSON, with field names, quotes and metadata, and not just
      // the text.
      if (JSON.stringify(content).length > MAX_CONTENT_LENGTH) return fail('message_too_large');

      const { conversationId, groupId, receivers } = target;
      // Files are shared before the message is added, so whoever finds the message can already
      // open them. For a group the share goes to the group's id, for a direct message to each
      // receiver.
      const message = together(() => {
        shareFiles(sender, content, groupId ? [groupId] : receivers);
        const place = { conversation_id: conversationId, group_id: groupId };
        const now = Date.now();
        // With now at 1,000,000, a time of 1,060,000 is kept, while 1,060,001 becomes 1,000,000.
        // Fractions are cut off, and times in the past are accepted however old they are.
        const sent_at = sentAt > now + MAX_AHEAD_MS ? now : Math.trunc(sentAt);
        const written = { id, sender_id: sender.id, sent_at, content };
        return messages.add({ ...place, ...written }, receivers);
      });
      return { ok: true, message, isNew: true };
    },

    /** To everybody who reads the conversation, and to the sender's other devices. */
    relay(message: Message, fromSession?: string): void {
      // Asks for the receivers again, because the caller has only the message and not the list
      // that send used.
      const receivers = receiversOf(message);
      const event = message.group_id ? 'group_message' : 'new_message';
      events.messaging([message.sender_id, ...receivers], event, toWire(message), fromSession);
      if (!message.group_id && messages.isFirst(message)) introduce(message.sender_id, receivers);
      // Runs after the socket events, one listener after the other. A listener must not throw, or
      // those after it are not called.
      for (const listener of listeners) listener(message, receivers);
    },

    markDelivered(userId: string, messageId: string): void {
      // A second acknowledgement from the same user gives isNew false and ends here, so the sender
      // is told once. For groups, toAll says whether this was the last delivery still open.
      const { isNew, toAll } = together(() => messages.markDelivered(messageId, userId));
      const message = isNew && messages.byId(messageId);
      if (!message) return;
      const update = message.group_id
        ? { message_id: messageId, delivered_to_all: toAll }
        : { message_id: messageId, status: 'delivered', conversation_type: 'direct' };
      const event = message.group_id ? 'group_message_delivered' : 'message_status_update';
      events.messaging([message.sender_id], event, update);
    },

    /** Reading a message reads everything before it. */
    markRead(userId: string, messageId: string): void {
      const message = messages.byId(messageId);
      if (!message || message.sender_id === userId) return;
      const { conversation_id: conversationId, group_id: groupId, sent_at: sentAt } = message;
      // Marks by time and not by id, which is how earlier messages are included. If nothing new
      // was marked, no event goes out.
      if (!together(() => messages.markRead(conversationId, userId, sentAt))) return;
      const times = messages.readTimes(conversationId);
      const everyone = [message.sender_id, ...receiversOf(message)];
      const [event, update] = groupId
        ? ['group_message_read', { message_id: messageId, user_id: userId }]
        : [
            'message_status_update',
            { message_id: messageId, status: 'read', conversation_type: 'direct' },
          ];
      // The status of this one message concerns its sender alone; the new reading position below
      // goes to the whole conversation, the reader included.
      events.messaging([message.sender_id], event, update);
      // A group gets the times of all its readers under 'group_' and its id. A direct conversation
      // gets one number, that of the reader.
      events.messaging(everyone, 'last_read_update', {
        reader_id: userId,
        last_reads: groupId
          ? { [`group_${groupId}`]: times }
          : { [`direct_${conversationId}`]: times[userId] },
      });
    },

    /** Up to where the others have read this person's conversations. */
    lastReads(userId: string): Record<string, unknown> {
      const lastReads: Record<string, unknown> = {};
      for (const { id, first_user, second_user } of messages.conversationsOf(userId)) {
        const other = first_user === userId ? second_user : first_user;
        const time = messages.readTimes(id)[other];
        // Somebody who hasn't read anything yet gets no entry. Groups below are always listed,
        // each with its whole map of times by user.
        if (time) lastReads[`direct_${id}`] = time;
      }
      for (const { id } of groups.of(userId)) lastReads[`group_${id}`] = messages.readTimes(id);
      return lastReads;
    },

    /** Takes a message back from everyone. */
    remove(userId: string, messageId: string, fromSession: string): void {
      const message = messages.byId(messageId);
      if (!message) {
        // Nobody is notified in this case, since without the message its conversation and
        // receivers are unknown.
        messages.addDeleted(messageId, userId);
        return;
      }
      if (!mayChange(userId, message)) return;
      together(() => messages.remove(message));
      // receiversOf still asks for the stored receivers after the removal, so messages.remove has
      // to leave them in place.
      const everyone = [userId, ...receiversOf(message)];
      events.messaging(everyone, 'message_deleted', { message_id: messageId }, fromSession);
    },

    // True means that the sender should see success, which isn't the same as stored: the blocked
    // case below returns true without changing anything.
    edit(userId: string, messageId: string, text: string, fromSession: string): boolean {
      const message = messages.byId(messageId);
      if (!message || !mayChange(userId, message)) return false;
      const receivers = receiversOf(message);
      // As with new messages: who is blocked doesn't learn of it, and their words reach nobody.
      if (contacts.reached(userId, receivers).length < receivers.length) return true;
      const editedAt = Date.now();
      together(() => messages.edit(message, correctText(message.content, text), editedAt));
      const update = { message_id: messageId, new_text: text, edited_at: editedAt };
      events.messaging([userId, ...receivers], 'message_edited', update, fromSession);
      return true;
    },
  };

  /** Whoever receives a message may also open its files, as far as the sender may. */
  function shareFiles(sender: User, content: MessageContent, readers: string[]): void {
    // The preview comes from the client and may have any shape, so anything but a record counts as
    // having no thumbnail.
    const preview = isRecord(content.link_preview) ? content.link_preview : {};
    for (const fileId of [content.file_id, preview.thumbnail_file_id]) {
      // A file that the sender can't read is skipped without an error: the message still goes out,
      // but naming a file id in it opens nothing new.
      if (typeof fileId !== 'string' || !files.mayRead(fileId, sender.id)) continue;
      for (const reader of readers) files.share(fileId, reader);
    }
  }
}

interface CallNeeds {
  conversations: Conversations;
  visitors: Visitors;
  meetingChat: MeetingChat;
}

export function addMessageCalls(router: Router, needs: CallNeeds): void {
  const { conversations, visitors, meetingChat } = needs;
  const edit = visitors.admit(async ({ params, visitor, readJson }) => {
    const { content } = await readJson();
    if (typeof content !== 'string' || content === '') return refuse(400, 'EMPTY_MESSAGE');
    if (content.length > MAX_CONTENT_LENGTH) return refuse(413, 'message_too_large');
    const { identity, user, sessionId } = visitor;
    const id = params.id ?? '';
    // The meeting chat is asked first, since a visitor may have no user account and then can have
    // written only there. Only 'too-late' stops at once; any other result but 'edited' lets the
    // conversations try the same id.
    const result = meetingChat.edit(identity, id, content);
    if (result === 'too-late') return refuse(403, 'The edit window is over');
    const isEdited =
      result === 'edited' || (user && conversations.edit(user.id, id, content, sessionId));
    // An unknown id and a message of somebody else give the same answer, so the caller can't tell
    // them apart.
    return isEdited ? ok() : refuse(404, 'NOT_FOUND');
  });
  // Registered as open and not as signed in, because visitors without an account edit their
  // messages here too.
  router.open('PATCH', '/api/messages/:id', edit);
}

function pickContent(record: Record<string, unknown>): MessageContent {
  // Only undefined counts as absent; a null is stored. From { type: 'text', text: 'Hola', color: 1
  // } the first two fields remain.
  const present = CONTENT_FIELDS.filter((name) => record[name] !== undefined);
  return Object.fromEntries(present.map((name) => [name, record[name]]));
}
