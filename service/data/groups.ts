/*
 * Keeps groups and their members in such a way that somebody can ask for just what changed since a
 * known number. Each write draws a new number from nextChange and stores it in the row's changed
 * column, and changedOf and changedMembers return the rows above the number given. Deleting and
 * leaving therefore only set a time: the row stays to be reported, while the ordinary reads filter
 * it out.
 */
import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

/**
 * There is one row per group and person, also after they left and came back. The index memberships
 * serves the search from a person to their groups.
 */
export const GROUP_TABLES = `
  CREATE TABLE IF NOT EXISTS groups (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    description TEXT,
    picture_id TEXT,
    created_by TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    deleted_at INTEGER,
    changed INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS group_members (
    group_id TEXT NOT NULL,
    user_id TEXT NOT NULL,
    role TEXT NOT NULL,
    joined_at INTEGER NOT NULL,
    left_at INTEGER,
    changed INTEGER NOT NULL,
    PRIMARY KEY (group_id, user_id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS memberships ON group_members (user_id, group_id);
`;

export interface Group {
  id: string;
  name: string;
  description: string | null;
  picture_id: string | null;
  created_by: string;
  created_at: number;
  updated_at: number;
  /**
   * Set through update; from then on byId and of no longer find the group.
   */
  deleted_at: number | null;
}

type Role = 'member' | 'admin';

export interface Member {
  group_id: string;
  user_id: string;
  username: string;
  role: Role;
  joined_at: number;
  left_at: number | null;
}

/**
 * The keys become column names in the SQL of update, so each must be a column of groups.
 */
type GroupChanges = Partial<Pick<Group, 'name' | 'description' | 'picture_id' | 'deleted_at'>>;

export type Groups = ReturnType<typeof createGroups>;

export function createGroups({ database, nextChange }: DataFile) {
  // Members without a username get an empty one, so that Member can promise a string.
  const MEMBERS = `
    SELECT group_id, user_id, COALESCE(username, '') AS username, role, joined_at, left_at
    FROM group_members JOIN users ON users.id = user_id`;
  const byId = database.prepare<[string], Group>(
    'SELECT * FROM groups WHERE id = ? AND deleted_at IS NULL',
  );
  const of = database.prepare<[string], Group>(
    `SELECT groups.* FROM group_members JOIN groups ON groups.id = group_id
     WHERE user_id = ? AND left_at IS NULL AND deleted_at IS NULL ORDER BY groups.id`,
  );
  // Longest membership first, on which ensureAdmin relies.
  const members = database.prepare<[string], Member>(
    `${MEMBERS} WHERE group_id = ? AND left_at IS NULL ORDER BY joined_at, changed`,
  );
  const member = database.prepare<[string, string], Member>(
    `${MEMBERS} WHERE group_id = ? AND user_id = ? AND left_at IS NULL`,
  );
  const add = database.prepare(
    `INSERT INTO groups (id, name, description, picture_id, created_by, created_at, updated_at, changed)
     VALUES (@id, @name, @description, @picture_id, @created_by, @now, @now, @change)`,
  );
  // Replaces the whole row of somebody who was here before: left_at is null again, joined_at is
  // new, and the role is the one given now. An administrator who left and rejoins as 'member' is
  // no administrator any more.
  const join = database.prepare(
    `INSERT OR REPLACE INTO group_members (group_id, user_id, role, joined_at, changed)
     VALUES (?, ?, ?, ?, ?)`,
  );
  const leave = database.prepare(
    'UPDATE group_members SET left_at = ?, changed = ? WHERE group_id = ? AND user_id = ?',
  );
  const promote = database.prepare(
    "UPDATE group_members SET role = 'admin', changed = ? WHERE group_id = ? AND user_id = ?",
  );
  const changedOf = database.prepare<[string, number], Group>(
    `SELECT groups.* FROM group_members JOIN groups ON groups.id = group_id
     WHERE user_id = ? AND left_at IS NULL AND groups.changed > ?`,
  );
  // The person's own rows need their own condition: after leaving, the group is no longer among
  // those of the subquery, and they would not hear that they are out.
  const changedMembers = database.prepare<{ user: string; since: number }, Member>(
    `${MEMBERS} WHERE group_members.changed > @since AND (user_id = @user OR group_id IN (
       SELECT group_id FROM group_members WHERE user_id = @user AND left_at IS NULL
     ))`,
  );

  function joinGroup(groupId: string, userId: string, role: Role): void {
    join.run(groupId, userId, role, Date.now(), nextChange());
  }

  function makeAdmin(groupId: string, userId: string): void {
    promote.run(nextChange(), groupId, userId);
  }

  return {
    byId: (id: string) => byId.get(id),
    of: (userId: string) => of.all(userId),
    members: (groupId: string) => members.all(groupId),
    member: (groupId: string, userId: string) => member.get(groupId, userId),
    join: joinGroup,

    add(group: Pick<Group, 'name' | 'description' | 'picture_id' | 'created_by'>): Group {
      const id = randomUUID();
      add.run({ ...group, id, now: Date.now(), change: nextChange() });
      // The creator joins as administrator, so a new group starts with one. This draws a second
      // change number, for the member's row.
      joinGroup(id, group.created_by, 'admin');
      return byId.get(id) as Group;
    },

    update(id: string, changes: GroupChanges): void {
      // The time and the number come last, so the changes can't override them.
      const fields = { ...changes, updated_at: Date.now(), changed: nextChange() };
      const assignments = Object.keys(fields).map((name) => `${name} = @${name}`);
      database
        .prepare(`UPDATE groups SET ${assignments.join(', ')} WHERE id = @id`)
        .run({ ...fields, id });
    },

    leave(groupId: string, userId: string): void {
      leave.run(Date.now(), nextChange(), groupId, userId);
    },

    makeAdmin,

    /** Where no administrator is left, whoever is there longest becomes one; answers that person. */
    ensureAdmin(groupId: string): string | undefined {
      const remaining = members.all(groupId);
      // Undefined means that nobody was promoted: either an administrator is still there, or,
      // further down, the group has no members left.
      if (remaining.some(({ role }) => role === 'admin')) return undefined;
      const heir = remaining[0]?.user_id;
      if (heir) makeAdmin(groupId, heir);
      return heir;
    },

    /** Also the deleted ones. */
    changedOf: (userId: string, since: number) => changedOf.all(userId, since),
    /** Those who joined or left this person's groups, and where this person was sent away. */
    changedMembers: (user: string, since: number) => changedMembers.all({ user, since }),
  };
}
