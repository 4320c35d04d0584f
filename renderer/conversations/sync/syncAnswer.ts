/**
 * What the service answers to a synchronisation: either everything, in lists and page by page, or
 * what has changed since the last one. Times are in milliseconds since the epoch.
 */
export interface SyncResponse {
  full_sync?: boolean;
  /** When it was put together. */
  server_time?: number;
  /** For the next run. */
  sync_token?: string;
  /** Of everything, there is another page; of the changes, they did not fit. */
  has_more?: boolean;
  conversations_cursor?: string | null;
  conversations?: SyncChanges<SyncConversation>;
  groups?: SyncChanges<SyncGroup>;
  group_members?: SyncMember[] | { added?: SyncMember[]; removed?: SyncMember[] };
  messages?:
    | SyncMessage[]
    | { new?: SyncMessage[]; updated?: SyncMessagePatch[]; deleted?: string[] };
  /** Present, even empty, when meetings were asked for. */
  meetings?: SyncChanges<SyncMeeting>;
}

export type SyncChanges<Item> = Item[] | { updated?: Item[]; deleted?: string[] };

/** Any column may be missing, or be the object as which the service writes one that may be empty. */
export interface SyncConversation {
  id: string;
  user_id?: unknown;
  username?: unknown;
  display_name?: unknown;
  avatar_url?: unknown;
  preferred_language?: unknown;
  last_message_preview?: unknown;
  last_message_time?: unknown;
  updated_at?: unknown;
  unread_count?: unknown;
  is_deleted?: boolean;
}

export interface SyncGroup {
  id: string;
  name?: unknown;
  description?: unknown;
  avatar_url?: unknown;
  created_by?: unknown;
  created_at?: unknown;
  updated_at?: unknown;
  settings?: {
    show_member_added?: boolean;
    show_member_left?: boolean;
    show_member_removed?: boolean;
  };
  members?: SyncMember[];
  unread_count?: unknown;
  is_deleted?: boolean;
}

export interface SyncMember {
  group_id?: unknown;
  user_id?: unknown;
  username?: unknown;
  role?: unknown;
  joined_at?: unknown;
  is_removed?: boolean;
}

/** Most of it is as its sender wrote it, who may have put anything into it. */
export interface SyncMessage {
  id: string;
  conversation_id?: unknown;
  group_id?: unknown;
  sender_id?: string | null;
  text?: unknown;
  sent_at?: unknown;
  delivered_at?: number | null;
  read_at?: number | null;
  reply_to_id?: unknown;
  file_id?: unknown;
  file_url?: unknown;
  is_deleted?: boolean;
  deleted_for_everyone?: boolean;
  [field: string]: unknown;
}

export interface SyncMessagePatch {
  id: string;
  text?: unknown;
  delivered_at?: number | null;
  read_at?: number | null;
  deleted_at?: number | null;
}

export interface SyncMeeting {
  id: string;
  conversation_id?: unknown;
  title?: unknown;
  state?: unknown;
  my_role?: unknown;
  starts_at?: unknown;
  ends_at?: unknown;
  last_message_id?: unknown;
  last_message_preview?: unknown;
  last_message_time?: unknown;
  unread_count?: unknown;
  updated_at?: unknown;
  created_at?: unknown;
  is_deleted?: boolean;
}

/** Empty for what is absent, or no list. A gap in it would hold up every further run. */
export function listOf<Item>(value: Item[] | object | null | undefined): Item[] {
  return Array.isArray(value) ? value.filter((item) => item !== null) : [];
}

/** A list says nothing of what is gone. */
export function changesOf<Item>(changes: SyncChanges<Item> | undefined) {
  if (!changes || Array.isArray(changes)) return { updated: listOf<Item>(changes), deleted: [] };
  return { updated: listOf<Item>(changes.updated), deleted: listOf<string>(changes.deleted) };
}

export function memberChangesOf(changes: SyncResponse['group_members']): SyncMember[] {
  if (!changes || Array.isArray(changes)) return listOf(changes);
  const removed = listOf<SyncMember>(changes.removed);
  return [
    ...listOf<SyncMember>(changes.added),
    ...removed.map((member) => ({ ...member, is_removed: true })),
  ];
}

export function messageChangesOf(changes: SyncResponse['messages']) {
  if (!changes || Array.isArray(changes)) {
    return { new: listOf<SyncMessage>(changes), updated: [], deleted: [] };
  }
  return {
    new: listOf<SyncMessage>(changes.new),
    updated: listOf<SyncMessagePatch>(changes.updated).filter(({ id }) => isMessageId(id)),
    deleted: listOf<string>(changes.deleted).filter(isMessageId),
  };
}

/** Its sender has chosen it. The database refuses others, and every later run would bring them again. */
const isMessageId = (id: unknown) => typeof id === 'string' && id !== '';

/** Whether an answer of changes tells of any. */
export function bringsNews(answer: SyncResponse): boolean {
  const { conversations, groups, group_members, messages, meetings } = answer;
  return [conversations, groups, group_members, messages, meetings]
    .flatMap((changes) => (Array.isArray(changes) ? [changes] : Object.values(changes ?? {})))
    .some((items) => Array.isArray(items) && items.length > 0);
}
