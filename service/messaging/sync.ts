/*
 * Answers the sync call in one of two ways. The token '*' leads to a full run that walks through
 * all conversations and groups of the user, page by page; any other token is checked and leads to
 * the changes since its number. Both ways end in a token with a change number, which the client
 * hands back the next time. During a full run the cursor carries the number from the first page
 * along, so that changes made between two pages are not lost. The functions at the end turn stored
 * records into the shape that clients get.
 */
import type { Conversation, Data, Group, Member, Message, User } from '../data';
import { isRecord, ok, type Router, refuse } from '../http';
import type { MeetingSync } from '../meetings';
import { type Pictures, toWireGroup, toWireMember } from '../people';

const FULL_SYNC = '*';
/**
 * Pages are counted in conversations and groups together; each brings all its messages, however
 * many there are.
 */
const DEFAULT_PAGE_SIZE = 100;
const MAX_PAGE_SIZE = 500;
/** More changes than this don't fit into one answer; the client then asks for everything anew. */
const MAX_CHANGES = 20_000;

/**
 * Shown in the list of conversations when the last message has no text, keyed by the type in its
 * content.
 */
const EMPTY_PREVIEWS: Record<string, string> = {
  image: '📷 Imagen',
  video: '🎥 Video',
  audio: '🎵 Audio',
  document: '📄 Documento',
  location: '📍 Ubicación',
};

type Resource = 'conversations' | 'groups' | 'group_members' | 'messages' | 'meetings';

interface Needs {
  data: Data;
  pictures: Pictures;
  meetingSync: MeetingSync;
}

/** Brings a client up to date: with everything, page by page, or with what changed since a token. */
export function addSyncCalls(router: Router, needs: Needs): void {
  const { data, pictures, meetingSync } = needs;
  const { users, groups, messages } = data;

  router.signedIn('POST', '/api/sync', async ({ user, readJson }) => {
    const body = await readJson();
    // A request that names no types gets all of them.
    const types = Array.isArray(body.resource_types) ? body.resource_types : ['all'];
    const wants = (resource: Resource) => types.includes('all') || types.includes(resource);
    const options = isRecord(body.options) ? body.options : {};
    if (body.sync_token === FULL_SYNC) {
      const cursor = readCursor(options.conversationsCursor);
      // A missing, unreadable or zero size becomes 100, and 9999 becomes 500.
      const pageSize = Math.min(Number(options.pageSize) || DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE);
      return ok(answerEverything(user, wants, cursor, pageSize));
    }
    const since = readToken(body.sync_token);
    // Compared with null because 0 is a valid number in a token.
    if (since === null) return refuse(410, 'SYNC_TOKEN_INVALID');
    return ok(answerChanges(user, wants, since));
  });

  /** The token belongs to this data file: after a fresh start its numbers mean something else. */
  const makeToken = (change: number) => `${data.id}.${change}`;
  function readToken(token: unknown): number | null {
    // The token is cut at its dots, so data.id must not contain one. A token without a number
    // gives NaN, which fails the comparison below, as does a number that this data hasn't reached
    // yet.
    const [id, change] = String(token).split('.');
    const isOurs = id === data.id && Number(change) <= data.lastChange();
    return isOurs ? Number(change) : null;
  }

  function answerEverything(
    user: User,
    wants: (resource: Resource) => boolean,
    // What changes while the client turns the pages comes with its next run.
    { since, after }: Cursor = { since: data.lastChange(), after: '' },
    pageSize: number,
  ) {
    // The first page has an empty after, which sorts before any id.
    const direct = messages.conversationsOf(user.id).filter(({ id }) => id > after);
    const joined = groups.of(user.id).filter(({ id }) => id > after);
    // The plain sort orders strings the same way as the > above. With another order, such as
    // localeCompare, pages could skip or repeat conversations.
    const ids = [...direct, ...joined].map(({ id }) => id).sort();
    const page = new Set(ids.slice(0, pageSize));
    // With ids a, b, c and a page size of 2, the page is a and b, and the cursor ends in b. The
    // next request keeps only c, and since 1 isn't more than 2, the run is over. If there are
    // fewer ids than the page size this is undefined, but then no cursor is made.
    const last = ids[pageSize - 1];
    const hasMore = ids.length > pageSize;
    return {
      full_sync: true,
      server_time: Date.now(),
      sync_token: makeToken(since),
      has_more: hasMore,
      conversations_cursor: hasMore ? `${since}.${last}` : null,
      conversations: wants('conversations')
        ? direct.filter(({ id }) => page.has(id)).map((one) => toConversation(one, user.id))
        : [],
      groups: wants('groups')
        ? joined
            .filter(({ id }) => page.has(id))
            .map((group) => ({
              ...toGroup(group),
              members: groups.members(group.id).map(toMember),
              unread_count: messages.countUnread(group.id, user.id),
            }))
        : [],
      group_members: [],
      messages: wants('messages')
        ? [...page].flatMap((id) => messages.inConversation(id, user.id).map(toMessage))
        : [],
      // They all fit on the first page.
      ...(wants('meetings') && { meetings: after ? [] : meetingSync.changedOf(user.id) }),
    };
  }

  function answerChanges(user: User, wants: (resource: Resource) => boolean, since: number) {
    // Read before the lists, so the new token is never ahead of what they contain.
    const now = data.lastChange();
    // Asks for one more than allowed: 20,001 results show that there are too many, while exactly
    // 20,000 are still answered.
    const changed = wants('messages') ? messages.changed(user.id, since, MAX_CHANGES + 1) : [];
    const hasMore = changed.length > MAX_CHANGES;
    const answer = { full_sync: false, server_time: Date.now(), sync_token: makeToken(now) };
    if (hasMore) return { ...answer, has_more: true };

    // Created is a change number like since, not a time. With since at 40, a message created at 38
    // and read at 45 is an update, and one created at 42 is new even if it was edited after that.
    const isNew = (message: Message) => message.created > since;
    // Deleted messages are kept out of both lists; they appear under deleted by id alone, even if
    // they were also created after the token.
    const present = changed.filter(({ deleted_at }) => deleted_at === null);
    const changedGroups = wants('groups') ? groups.changedOf(user.id, since) : [];
    const members = wants('group_members') ? groups.changedMembers(user.id, since) : [];
    return {
      ...answer,
      has_more: false,
      conversations: {
        updated: wants('conversations')
          ? messages.conversationsOf(user.id, since).map((one) => toConversation(one, user.id))
          : [],
        deleted: [],
      },
      groups: {
        updated: changedGroups.filter(({ deleted_at }) => deleted_at === null).map(toGroup),
        deleted: changedGroups.filter(({ deleted_at }) => deleted_at !== null).map(({ id }) => id),
      },
      group_members: {
        added: members.filter(({ left_at }) => left_at === null).map(toMember),
        removed: members
          .filter(({ left_at }) => left_at !== null)
          .map(({ group_id, user_id }) => ({ group_id, user_id })),
      },
      messages: {
        new: present.filter(isNew).map(toMessage),
        updated: present.filter((message) => !isNew(message)).map(toPatch),
        deleted: changed.filter(({ deleted_at }) => deleted_at !== null).map(({ id }) => id),
      },
      ...(wants('meetings') && {
        meetings: { updated: meetingSync.changedOf(user.id, since), deleted: [] },
      }),
    };
  }

  function toConversation({ id, first_user, second_user }: Conversation, viewerId: string) {
    // The same conversation looks different from each side: the name and picture are those of the
    // person who isn't the viewer.
    const other = users.byId(first_user === viewerId ? second_user : first_user);
    const last = messages.latest(id, viewerId);
    // The message's own text comes first, then the placeholder for its type. An image without text
    // shows '📷 Imagen'; a conversation without messages counts as 'text', finds no placeholder and
    // gets null.
    const type = String(last?.content.type ?? 'text');
    return {
      id,
      user_id: other?.id,
      username: other?.username ?? '',
      display_name: other?.display_name,
      avatar_url: pictures.addressOf(other?.picture_id ?? null),
      preferred_language: other?.preferred_language,
      last_message_preview: textOf(last) || EMPTY_PREVIEWS[type] || null,
      last_message_time: last?.sent_at ?? null,
      updated_at: last?.sent_at ?? null,
      unread_count: messages.countUnread(id, viewerId),
    };
  }

  function toGroup(group: Group) {
    // These are the same for every group and aren't read from it.
    const settings = { show_member_added: true, show_member_left: true, show_member_removed: true };
    return { ...toWireGroup(group, pictures), settings };
  }

  function toMember(member: Member) {
    const user = users.byId(member.user_id);
    return {
      ...toWireMember(member),
      display_name: user?.display_name,
      avatar_url: pictures.addressOf(user?.picture_id ?? null),
      preferred_language: user?.preferred_language,
    };
  }

  function toMessage(message: Message) {
    const { content } = message;
    // Content fields that the sender left out become null, so clients find the same set of fields
    // in every message.
    return {
      id: message.id,
      conversation_id: message.conversation_id,
      group_id: message.group_id,
      sender_id: message.sender_id,
      sender_username: users.byId(message.sender_id)?.username ?? '',
      text: textOf(message),
      sent_at: message.sent_at,
      delivered_at: message.delivered_at,
      read_at: message.read_at,
      message_type: content.type ?? 'text',
      reply_to_id: content.replied_to_message_id ?? null,
      file_id: content.file_id ?? null,
      file_url: content.file_url ?? null,
      thumbnail_url: content.thumbnail_url ?? null,
      metadata: content.metadata ?? null,
      is_deleted: message.deleted_at !== null,
      deleted_for_everyone: message.deleted_at !== null,
    };
  }
}

function toPatch(message: Message) {
  // Text is included only after an edit, so a mere delivery or read mark doesn't send it again.
  // The fixed null for deleted_at holds because answerChanges passes only messages that aren't
  // deleted.
  return {
    id: message.id,
    ...(message.edited_at !== null && { text: textOf(message) }),
    delivered_at: message.delivered_at,
    read_at: message.read_at,
    deleted_at: null,
  };
}

function textOf(message: Message | undefined): string {
  // Content is stored as the client sent it, so text may be missing or something other than a
  // string.
  const text = message?.content.text;
  return typeof text === 'string' ? text : '';
}

interface Cursor {
  since: number;
  /** The last conversation of the page before. */
  after: string;
}

function readCursor(cursor: unknown): Cursor | undefined {
  // '57.a_b' gives 57 and 'a_b'. Only the first dot separates, so the id may contain more of them.
  // Anything else, null included, gives undefined, and the run starts from the first page.
  const [, since, after] = /^(\d+)\.(.+)$/.exec(String(cursor ?? '')) ?? [];
  return since && after ? { since: Number(since), after } : undefined;
}
