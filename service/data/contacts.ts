/*
 * Keeps contact lists and blocks, and works out from these, the conversations and the groups who
 * has to do with whom. Both relations go one way: an entry or a block says nothing about the
 * opposite direction. The queries also read users, conversations, messages and group_members, and
 * they are prepared as soon as createContacts runs, so those tables must exist by then. Blocking
 * changes no contact entry; it takes effect where isBlocked or reached is asked.
 */
import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';
import type { User } from './users';

/**
 * UNIQUE allows one entry per pair and also serves as the index for lookups by owner.
 * contacts_by_user serves the other direction: who has this person in their list.
 */
export const CONTACT_TABLES = `
  CREATE TABLE IF NOT EXISTS contacts (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    UNIQUE (owner_id, user_id)
  );
  CREATE INDEX IF NOT EXISTS contacts_by_user ON contacts (user_id);
  CREATE TABLE IF NOT EXISTS blocks (
    blocker_id TEXT NOT NULL,
    blocked_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    PRIMARY KEY (blocker_id, blocked_id)
  ) WITHOUT ROWID;
`;

/** A person in someone's list, with the list entry's own id and time. */
type ContactEntry = User & { entry_id: string; added_at: number };
type BlockEntry = User & { blocked_at: number };

export type Contacts = ReturnType<typeof createContacts>;

export function createContacts({ database }: DataFile) {
  // Entries of the same millisecond keep the order in which they were added, thanks to rowid. An
  // entry whose user has no row in users is left out by the join.
  const of = database.prepare<[string], ContactEntry>(
    `SELECT users.*, contacts.id AS entry_id, contacts.created_at AS added_at
     FROM contacts JOIN users ON users.id = contacts.user_id
     WHERE owner_id = ? ORDER BY contacts.created_at, contacts.rowid`,
  );
  const has = database
    .prepare<[string, string], number>('SELECT 1 FROM contacts WHERE owner_id = ? AND user_id = ?')
    .pluck();
  const add = database.prepare(
    'INSERT INTO contacts (id, owner_id, user_id, created_at) VALUES (?, ?, ?, ?)',
  );
  // The owner is part of the condition, so the id of an entry in somebody else's list removes
  // nothing.
  const remove = database.prepare('DELETE FROM contacts WHERE id = ? AND owner_id = ?');
  // Matches the person in either column, as owner of a list or as entry in one.
  const forgetContacts = database.prepare('DELETE FROM contacts WHERE @id IN (owner_id, user_id)');
  const forgetBlocks = database.prepare('DELETE FROM blocks WHERE @id IN (blocker_id, blocked_id)');
  const block = database.prepare(
    'INSERT OR IGNORE INTO blocks (blocker_id, blocked_id, created_at) VALUES (?, ?, ?)',
  );
  const unblock = database.prepare('DELETE FROM blocks WHERE blocker_id = ? AND blocked_id = ?');
  const isBlocked = database
    .prepare<[string, string], number>(
      'SELECT 1 FROM blocks WHERE blocker_id = ? AND blocked_id = ?',
    )
    .pluck();
  // blocked_id settles the order of blocks with the same time; otherwise pages by offset could
  // repeat or skip some.
  const blocked = database.prepare<[string, number, number], BlockEntry>(
    `SELECT users.*, blocks.created_at AS blocked_at
     FROM blocks JOIN users ON users.id = blocked_id
     WHERE blocker_id = ? ORDER BY blocks.created_at DESC, blocked_id LIMIT ? OFFSET ?`,
  );
  const countBlocked = database
    .prepare<[string], number>('SELECT COUNT(*) FROM blocks WHERE blocker_id = ?')
    .pluck();
  // UNION removes duplicates, so somebody who is both a contact and in a shared group comes once.
  // Conversations need two queries because the person can stand on either side. A group counts
  // only while both are in it.
  const acquaintances = database
    .prepare<{ id: string }, string>(
      `SELECT owner_id FROM contacts WHERE user_id = @id
       UNION SELECT user_id FROM contacts WHERE owner_id = @id
       UNION SELECT second_user FROM conversations WHERE first_user = @id
       UNION SELECT first_user FROM conversations WHERE second_user = @id
       UNION SELECT others.user_id FROM group_members own
         JOIN group_members others ON others.group_id = own.group_id AND others.left_at IS NULL
         WHERE own.user_id = @id AND own.left_at IS NULL AND others.user_id <> @id`,
    )
    .pluck();
  // The order goes into the SQL as text because an expression can't be bound as a parameter; only
  // the two fixed strings below are ever passed. For user A, the CASE gives B from a conversation
  // (A, B) as well as from (B, A). With MAX, a conversation without messages yields null and comes
  // last.
  const partners = (order: string) =>
    database.prepare<{ user: string; limit: number }, User>(
      `SELECT users.* FROM conversations
       JOIN users ON users.id = CASE first_user WHEN @user THEN second_user ELSE first_user END
       WHERE first_user = @user OR second_user = @user
       ORDER BY (SELECT ${order} FROM messages WHERE conversation_id = conversations.id) DESC
       LIMIT @limit`,
    );
  const partnersBy = { frequent: partners('COUNT(*)'), recent: partners('MAX(sent_at)') };
  const hasBlocked = (blockerId: string, blockedId: string) =>
    isBlocked.get(blockerId, blockedId) !== undefined;

  return {
    /** Those with whom most messages were exchanged, or the latest ones. */
    partners: (user: string, order: keyof typeof partnersBy, limit: number) =>
      partnersBy[order].all({ user, limit }),
    /** Everybody who may know this person, and so hears of their presence and profile. */
    acquaintances: (userId: string) => acquaintances.all({ id: userId }),
    of: (ownerId: string) => of.all(ownerId),
    has: (ownerId: string, userId: string) => has.get(ownerId, userId) !== undefined,
    // A second entry for the same pair breaks the UNIQUE rule and throws, whereas block ignores a
    // repetition.
    add(ownerId: string, userId: string): string {
      const id = randomUUID();
      add.run(id, ownerId, userId, Date.now());
      return id;
    },
    // False when there is no such entry or it belongs to another owner.
    remove: (entryId: string, ownerId: string) => remove.run(entryId, ownerId).changes > 0,
    /** Takes the person out of every list, and theirs with them. */
    forget(userId: string): void {
      forgetContacts.run({ id: userId });
      forgetBlocks.run({ id: userId });
    },
    block(blockerId: string, blockedId: string): void {
      // Blocking again keeps the time of the first block.
      block.run(blockerId, blockedId, Date.now());
    },
    unblock(blockerId: string, blockedId: string): void {
      unblock.run(blockerId, blockedId);
    },
    isBlocked: hasBlocked,
    /**
     * Who hears of what somebody does among these others. Two people are as alone in a group as in their own
     * chat: who is blocked there reaches nobody, and doesn't learn of it.
     */
    reached(personId: string, others: string[]): string[] {
      // A block counts only if there is exactly one other. If B has blocked A, what A does reaches
      // nobody among [B], but both among [B, C]. That A has blocked B makes no difference here.
      const [only] = others;
      return others.length === 1 && only && hasBlocked(only, personId) ? [] : others;
    },
    blocked: (blockerId: string, limit: number, offset: number) => ({
      entries: blocked.all(blockerId, limit, offset),
      total: countBlocked.get(blockerId) as number,
    }),
  };
}
