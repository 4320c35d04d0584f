/** Rows of the local database as they cross the bridge. */

export type SqlValue = string | number | null | Uint8Array;

export type StoredRow = Record<string, SqlValue>;

export type MessageRow = StoredRow & { id: string };
export type ConversationRow = StoredRow & { id: string };
export type GroupRow = StoredRow & { id: string };
export type GroupMemberRow = StoredRow & { group_id: string; user_id: string };
