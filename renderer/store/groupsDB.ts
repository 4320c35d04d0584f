import type { GroupMemberCacheRow, GroupMemberRow, GroupRow } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { resolveAvatarUrl } from '../core/net';
import { accountDatabase } from './accountDatabase';
import { createDatabaseRequests } from './databaseRequests';
import { escapeLikePattern } from './escapeLikePattern';
import { fetchMissingPeople } from './neededPeople';

const { attempt, ask, select, run } = createDatabaseRequests('GroupsDB');

/** As long as the fields in which people write them. Anybody can put a person into a group. */
const MAX_NAME_LENGTH = 50;
const MAX_DESCRIPTION_LENGTH = 200;

/**
 * The groups of the signed-in account, their members, and the members' profiles as they were last
 * seen, so that a list of members needs no request to the service.
 */
export class GroupsDB {
  private static readonly instance = new GroupsDB();
  private isInitialized = false;

  static getInstance(): GroupsDB {
    return GroupsDB.instance;
  }

  async init(): Promise<void> {
    if (this.isInitialized) return;
    await this.cleanCorruptedRecords();
    this.isInitialized = true;
  }

  /** A group that is stored anew loses its members: they have to be stored again after it. */
  async insertGroup(group: GroupRow): Promise<void> {
    const { id, name, created_by, created_at, updated_at } = group;
    const { show_member_left = 1, show_member_removed = 1, show_member_added = 1 } = group;
    if (!id || id === 'null' || id === 'undefined') {
      logger.messaging.error('❌ [GroupsDB] Grupo sin id válido:', group);
      throw new Error(`Cannot insert group without valid ID. Group: ${JSON.stringify(group)}`);
    }
    await ask('Error inserting group', () =>
      desktopApi.db.insertGroup({
        id,
        name,
        description: null,
        avatar_url: resolveAvatarUrl(group.avatar_url) ?? null,
        created_by,
        created_at,
        updated_at,
        show_member_left,
        show_member_removed,
        show_member_added,
        ...shortTexts(group),
      }),
    );
    logger.messaging.log('[GroupsDB] Grupo guardado:', name, id);
  }

  /** The caller's record becomes what is stored. */
  async updateGroup(groupId: string, changes: Partial<GroupRow>): Promise<void> {
    if (changes.avatar_url !== undefined) {
      changes.avatar_url = resolveAvatarUrl(changes.avatar_url) ?? null;
    }
    Object.assign(changes, shortTexts(changes), { updated_at: Date.now() });
    await ask('Error updating group', () => desktopApi.db.updateGroup(groupId, changes));
  }

  /** Writes nothing when the stored group is like this one. */
  async updateWhatDiffers(stored: GroupRow, group: GroupRow): Promise<void> {
    const { id, created_by: _by, created_at: _made, updated_at: _changed, ...shown } = group;
    const columns = Object.entries({ ...shown, ...shortTexts(group) }) as [keyof GroupRow, never][];
    const changes = columns.filter(([name, value]) => value !== stored[name]);
    if (changes.length > 0) await this.updateGroup(id, Object.fromEntries(changes));
  }

  async getGroup(groupId: string): Promise<GroupRow | null> {
    const { data } = await ask('Error getting group', () => desktopApi.db.getGroup(groupId));
    return data ?? null;
  }

  /** Last changed first. The database holds one person's groups only. */
  async getUserGroups(_userId: string): Promise<GroupRow[]> {
    const { data } = await ask('Error getting groups', () => desktopApi.db.getGroups());
    return data;
  }

  /** Its members and their profiles go with it. */
  async deleteGroup(groupId: string): Promise<void> {
    await ask('Error deleting group', () => desktopApi.db.deleteGroup(groupId));
  }

  /** Last changed first, of those that the person belongs to. */
  searchGroups(userId: string, text: string): Promise<GroupRow[]> {
    return select<GroupRow>(
      'Error searching groups',
      `SELECT * FROM groups
      WHERE id IN (SELECT group_id FROM group_members WHERE user_id = ?)
        AND name LIKE ? ESCAPE '\\'
      ORDER BY updated_at DESC`,
      [userId, `%${escapeLikePattern(text)}%`],
    );
  }

  /** Without the member's profile, which only `updateMemberProfile` adds. */
  async addGroupMember(member: GroupMemberRow): Promise<void> {
    const { group_id, user_id, username, role, joined_at } = member;
    await ask('Error adding group member', () =>
      desktopApi.db.addGroupMember({ group_id, user_id, username, role, joined_at }),
    );
  }

  /** All in one go: a group that the person belongs to here has its people here, too. */
  async addGroupMembers(members: GroupMemberRow[]): Promise<void> {
    await run(
      'Error adding group members',
      `INSERT OR REPLACE INTO group_members (group_id, user_id, username, role, joined_at)
      SELECT value ->> 'group_id', value ->> 'user_id', value ->> 'username', value ->> 'role',
        value ->> 'joined_at'
      FROM json_each(?)`,
      [JSON.stringify(members)],
    );
  }

  async removeGroupMember(groupId: string, userId: string): Promise<void> {
    await ask('Error removing group member', () =>
      desktopApi.db.removeGroupMember(groupId, userId),
    );
  }

  /** Ordinary members come before administrators. */
  async getGroupMembers(groupId: string): Promise<GroupMemberRow[]> {
    const { data } = await ask('Error getting group members', () =>
      desktopApi.db.getGroupMembers(groupId),
    );
    return data;
  }

  async getGroupMemberCount(groupId: string): Promise<number> {
    const [row] = await select<{ count: number }>(
      'Error getting member count',
      'SELECT COUNT(*) AS count FROM group_members WHERE group_id = ?',
      [groupId],
    );
    return row?.count ?? 0;
  }

  async updateMemberRole(
    groupId: string,
    userId: string,
    role: NonNullable<GroupMemberRow['role']>,
  ): Promise<void> {
    await run(
      'Error updating member role',
      'UPDATE group_members SET role = ? WHERE group_id = ? AND user_id = ?',
      [role, groupId, userId],
    );
  }

  async isMember(groupId: string, userId: string): Promise<boolean> {
    const found = await select(
      'Error checking membership',
      'SELECT 1 FROM group_members WHERE group_id = ? AND user_id = ?',
      [groupId, userId],
    );
    return found.length > 0;
  }

  async isAdmin(groupId: string, userId: string): Promise<boolean> {
    const found = await select(
      'Error checking admin role',
      "SELECT 1 FROM group_members WHERE group_id = ? AND user_id = ? AND role = 'admin'",
      [groupId, userId],
    );
    return found.length > 0;
  }

  /** What an earlier version stored: groups without a proper id, and endless texts. Never fails. */
  async cleanCorruptedRecords(): Promise<void> {
    try {
      const { changes } = await run(
        'Error limpiando registros corruptos',
        "DELETE FROM groups WHERE id IS NULL OR id IN ('', 'null', 'undefined')",
        [],
      );
      if (changes > 0) {
        logger.messaging.warn(`🧹 [GroupsDB] ${changes} registros corruptos eliminados`);
      }
      await run(
        'Error acortando los textos de los grupos',
        `UPDATE groups SET name = substr(name, 1, ${MAX_NAME_LENGTH}),
          description = substr(description, 1, ${MAX_DESCRIPTION_LENGTH})
        WHERE length(name) > ${MAX_NAME_LENGTH} OR length(description) > ${MAX_DESCRIPTION_LENGTH}`,
        [],
      );
    } catch {
      // Logged where it happened; the next window tries again.
    }
  }

  async cacheMember(member: GroupMemberCacheRow, db = desktopApi.db): Promise<void> {
    await run(
      'Error caching member',
      `INSERT OR REPLACE INTO group_members_cache (group_id, user_id, username,
        display_name, avatar_url, preferred_language, is_online, cached_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        member.group_id,
        member.user_id,
        member.username,
        member.display_name || null,
        member.avatar_url || null,
        member.preferred_language || null,
        member.is_online,
        member.cached_at,
      ],
      db,
    );
  }

  async getCachedMember(groupId: string, userId: string): Promise<GroupMemberCacheRow | null> {
    const [member] = await select<GroupMemberCacheRow>(
      'Error getting cached member',
      'SELECT * FROM group_members_cache WHERE group_id = ? AND user_id = ?',
      [groupId, userId],
    ).catch(() => []);
    return member ?? null;
  }

  getAllCachedMembers(groupId: string): Promise<GroupMemberCacheRow[]> {
    return select<GroupMemberCacheRow>(
      'Error getting cached members',
      'SELECT * FROM group_members_cache WHERE group_id = ? ORDER BY username',
      [groupId],
    ).catch(() => []);
  }

  async removeCachedMember(groupId: string, userId: string): Promise<void> {
    await run(
      'Error removing cached member',
      'DELETE FROM group_members_cache WHERE group_id = ? AND user_id = ?',
      [groupId, userId],
    );
  }

  async clearGroupMembersCache(groupId: string): Promise<void> {
    await run(
      'Error clearing group members cache',
      'DELETE FROM group_members_cache WHERE group_id = ?',
      [groupId],
    );
  }

  /** Asks the service for the profiles that are missing. Never fails. */
  async cacheGroupMembersBatch(groupId: string, userIds?: string[]): Promise<void> {
    if (!userIds?.length) return;
    const db = accountDatabase();
    try {
      const answer = await attempt('Error leyendo los miembros guardados', () =>
        db.all(
          `SELECT user_id FROM group_members_cache
          WHERE group_id = ? AND user_id IN (SELECT value FROM json_each(?))`,
          [groupId, JSON.stringify(userIds)],
        ),
      );
      const cached = new Set(answer.success ? answer.data.map((row) => row.user_id) : []);
      const missing = userIds.filter((id) => !cached.has(id));
      if (missing.length === 0) {
        logger.messaging.log('[GroupsDB] Todos los miembros estaban guardados:', groupId);
        return;
      }
      const users = await fetchMissingPeople(missing);
      for (const user of users) {
        await this.cacheMember(
          {
            group_id: groupId,
            user_id: user.id,
            username: user.username,
            display_name: user.displayName ?? null,
            avatar_url: user.avatar ?? null,
            preferred_language: user.preferredLanguage ?? null,
            is_online: user.isOnline ? 1 : 0,
            cached_at: Date.now(),
          },
          db,
        );
      }
      logger.messaging.log('[GroupsDB] Miembros guardados:', users.length);
    } catch (error) {
      logger.messaging.error('❌ [GroupsDB] Error cacheando miembros en batch:', error);
    }
  }

  /**
   * Somebody changed their profile: it changes in all groups. What is not given stays as it is; null takes the
   * picture away.
   */
  async updateMemberProfile(
    userId: string,
    username: string,
    displayName: string | null,
    avatarUrl?: string | null,
    preferredLanguage?: string | null,
  ): Promise<void> {
    const db = accountDatabase();
    const told = [username, displayName ?? null, Number(avatarUrl === null), avatarUrl || null];
    await attempt('Error actualizando el perfil en group_members', () =>
      db.run(
        `UPDATE group_members
        SET username = ?, display_name = ?,
          avatar_url = iif(?, NULL, COALESCE(?, avatar_url))
        WHERE user_id = ?`,
        [...told, userId],
      ),
    );
    await attempt('Error actualizando el perfil en group_members_cache', () =>
      db.run(
        `UPDATE group_members_cache
        SET username = ?, display_name = ?,
          avatar_url = iif(?, NULL, COALESCE(?, avatar_url)),
          preferred_language = COALESCE(?, preferred_language)
        WHERE user_id = ?`,
        [...told, preferredLanguage || null, userId],
      ),
    );
    logger.messaging.log('[GroupsDB] Perfil actualizado en las dos tablas:', userId);
  }
}

function shortTexts(group: Partial<GroupRow>): Partial<GroupRow> {
  const { name, description } = group;
  return {
    ...(name && { name: name.slice(0, MAX_NAME_LENGTH) }),
    ...(description && { description: description.slice(0, MAX_DESCRIPTION_LENGTH) }),
  };
}
