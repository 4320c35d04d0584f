import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DatabaseManager } from './databaseManager';
import { openEncryptedDatabase } from './encryptedFile';
import { databaseKeyFor } from './keyFile';
import { getCurrentVersion } from './schemaVersion';
import type { Connection } from './store';
import { createOldDatabase, messageRow, noKeyStore } from './testing';

const NEWEST = 27;

/** Each column as the engine lists it: name, type, "!" for NOT NULL, default, place in the key. */
const SCHEMA: Record<string, string> = {
  schema_version: 'id INTEGER #1, version INTEGER ! =0, updated_at INTEGER !',
  messages:
    'id TEXT #1, conversation_id TEXT !, sender_id TEXT !, receiver_id TEXT !, text TEXT !, ' +
    'sent_at INTEGER !, delivered INTEGER =0, read INTEGER =0, is_local INTEGER =0, ' +
    "deleted_at INTEGER, message_type TEXT ='text', file_id TEXT, file_url TEXT, " +
    'thumbnail_url TEXT, thumbnail_local_path TEXT, file_local_path TEXT, ' +
    "file_status TEXT ='pending', file_download_progress INTEGER =0, metadata TEXT, " +
    'expires_at INTEGER, link_preview TEXT, detected_language TEXT, detection_confidence REAL, ' +
    'translated_text TEXT, translated_to TEXT, translation_timestamp INTEGER, ' +
    "replied_to_message_id TEXT, conversation_type TEXT ='direct', group_id TEXT, " +
    'sender_username TEXT, translated_audio_path TEXT, audio_translation_status TEXT, ' +
    'audio_translation_error TEXT, edited_at INTEGER, translated_audio_duration INTEGER, ' +
    'transcription_text TEXT, transcription_language TEXT, transcription_status TEXT, ' +
    'transcription_error TEXT, display_options TEXT, read_by TEXT, send_status TEXT, ' +
    'forwarded INTEGER',
  conversations:
    'id TEXT #1, user_id TEXT !, username TEXT !, avatar TEXT, last_message TEXT, ' +
    'last_message_time INTEGER, unread_count INTEGER =0, display_name TEXT, avatar_url TEXT, ' +
    'preferred_language TEXT, is_group INTEGER =0',
  groups:
    'id TEXT #1, name TEXT !, description TEXT, avatar_url TEXT, created_by TEXT !, ' +
    'created_at INTEGER !, updated_at INTEGER !, show_member_left INTEGER =1, ' +
    'show_member_removed INTEGER =1, show_member_added INTEGER =1',
  group_members:
    "group_id TEXT ! #1, user_id TEXT ! #2, username TEXT !, role TEXT ! ='member', " +
    'joined_at INTEGER !, display_name TEXT, avatar_url TEXT, preferred_language TEXT',
  group_members_cache:
    'group_id TEXT ! #1, user_id TEXT ! #2, username TEXT !, display_name TEXT, avatar_url TEXT, ' +
    'preferred_language TEXT, is_online INTEGER =0, cached_at INTEGER !',
  deleted_conversations: 'conversation_id TEXT #1, deleted_at INTEGER !, hasta_sent_at INTEGER',
  meetings:
    'id TEXT #1, join_code TEXT !, title TEXT !, description TEXT, organizer_user_id TEXT !, ' +
    'organizer_name TEXT, starts_at INTEGER !, ends_at INTEGER !, timezone TEXT !, ' +
    'recurrence TEXT, join_url TEXT !, passcode TEXT, lobby_enabled INTEGER ! =1, ' +
    'guests_allowed INTEGER ! =1, translation_enabled INTEGER ! =1, languages TEXT, ' +
    "status TEXT ! ='scheduled', my_rsvp TEXT, created_at INTEGER !, updated_at INTEGER !, " +
    "deleted_at INTEGER, translation_control TEXT ! ='organizer', link_enabled INTEGER ! =1, " +
    'passcode_made_at INTEGER',
  meeting_participants:
    'meeting_id TEXT ! #1, participant_key TEXT ! #2, user_id TEXT, email TEXT, ' +
    "display_name TEXT, avatar_url TEXT, role TEXT ! ='attendee', rsvp TEXT",
  meeting_recordings:
    'id INTEGER #1, file_path TEXT !, name TEXT !, duration_seconds INTEGER ! =0, ' +
    "bytes INTEGER ! =0, state TEXT ! ='guardada', sources TEXT, acta_language TEXT, " +
    'with_acta INTEGER ! =0, acta_email TEXT, job_id INTEGER, job_opened_at INTEGER, ' +
    'uploaded_up_to INTEGER, failure_reason TEXT, created_at INTEGER !, updated_at INTEGER !, ' +
    'note TEXT',
  meeting_chats: 'id TEXT #1, title TEXT, last_message TEXT',
  choices: 'name TEXT #1, value TEXT !',
  unconfirmed: 'event TEXT ! #1, about TEXT ! #2, payload TEXT !',
};

const INDEXES = [
  'idx_conversation_sent messages (conversation_id, sent_at DESC)',
  'idx_sender_id messages (sender_id)',
  'idx_sent_at messages (sent_at DESC)',
  'idx_message_status messages (is_local, delivered, read)',
  'idx_conversation_type messages (conversation_type)',
  'idx_group_id messages (group_id, sent_at DESC)',
  'idx_replied_to messages (replied_to_message_id)',
  'idx_conversations_user_id conversations (user_id)',
  'idx_conversations_time conversations (last_message_time DESC)',
  'idx_conversations_unread conversations (unread_count)',
  'idx_group_members_user_id group_members (user_id)',
  'idx_group_members_group_id group_members (group_id)',
  'idx_group_members_group_role group_members (group_id, role)',
  'idx_groups_created_by groups (created_by)',
  'idx_groups_created_at groups (created_at DESC)',
  'idx_group_members_cache_user_id group_members_cache (user_id)',
  'idx_group_members_cache_group_id group_members_cache (group_id)',
  'idx_meetings_starts meetings (starts_at)',
  'idx_meetings_code meetings (join_code)',
  'idx_meetings_status meetings (status)',
  'idx_meeting_participants_meeting meeting_participants (meeting_id)',
  'idx_meeting_participants_user meeting_participants (user_id)',
  "idx_messages_pending messages (sent_at) WHERE send_status = 'pending'",
  'idx_meeting_recordings_created meeting_recordings (created_at DESC)',
  'idx_meeting_recordings_state meeting_recordings (state)',
  'idx_messages_shown messages (conversation_id, sent_at) WHERE deleted_at IS NULL',
  'idx_messages_unread messages (conversation_id, sent_at, deleted_at) WHERE is_local = 0 AND read = 0',
  "idx_messages_downloading messages (file_status) WHERE file_status = 'downloading'",
  'idx_messages_file messages (file_local_path) WHERE file_local_path IS NOT NULL',
  'idx_messages_thumbnail messages (thumbnail_local_path) WHERE thumbnail_local_path IS NOT NULL',
  'idx_messages_translated_audio messages (translated_audio_path) WHERE translated_audio_path IS NOT NULL',
  'idx_messages_file_id messages (file_id) WHERE file_id IS NOT NULL',
  'idx_messages_own messages (conversation_id) WHERE is_local = 1',
];

let userData: string;
let manager: DatabaseManager;
let path: string;
let key: string;

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  userData = mkdtempSync(join(tmpdir(), 'tavio-schema-'));
  manager = new DatabaseManager({ userData, keyStore: noKeyStore, esDeLosDatos: () => null });
  path = manager.rutaDe('ana');
  key = databaseKeyFor(userData, 'ana', noKeyStore);
});

afterEach(() => {
  manager.close();
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

describe('the schema', () => {
  it('is built whole in a new file', () => {
    manager.abrirPara('ana');
    expect(schemaOf(manager)).toEqual(SCHEMA);
    expect(indexesOf(manager).sort()).toEqual([...INDEXES].sort());
    expect(storedVersion()).toBe(NEWEST);
  });

  it('is the same after an upgrade from any earlier version, with every row kept', () => {
    for (let version = 1; version < NEWEST; version++) {
      const account = `version-${version}`;
      const connection = createOldDatabase(
        manager.rutaDe(account),
        version,
        databaseKeyFor(userData, account, noKeyStore),
      );
      connection.exec(OLD_ROWS);
      connection.close();

      manager.abrirPara(account);
      expect(schemaOf(manager), account).toEqual(SCHEMA);
      expect(indexesOf(manager).sort(), account).toEqual([...INDEXES].sort());
      expect(manager.getMessage('m1'), account).toMatchObject({ text: 'Hola', send_status: null });
      expect(manager.getConversations(), account).toMatchObject([{ id: 'ana_bea', is_group: 0 }]);
      expect(manager.getGroupMembers('g1'), account).toMatchObject([{ user_id: 'bea' }]);
    }
  });

  it('loses the ghosts of meeting chats, and dates old deletions by their messages', () => {
    oldDatabase(15, (connection) => {
      connection.exec(`
        INSERT INTO conversations (id, user_id, username) VALUES
          ('meeting_42', '1', 'a'), ('MEETING_7', '2', 'b'), ('meetingX', '3', 'c');
        INSERT INTO messages (id, conversation_id, sender_id, receiver_id, text, sent_at) VALUES
          ('m1', 'gone', 'bea', 'ana', '', 100), ('m2', 'gone', 'bea', 'ana', '', 250);
        INSERT INTO deleted_conversations VALUES ('gone', 9000), ('empty', 9000);
      `);
    });
    manager.abrirPara('ana');
    expect(manager.getConversations().map(({ id }) => id)).toEqual(['meetingX']);
    expect(
      manager.all('SELECT conversation_id, hasta_sent_at FROM deleted_conversations', []),
    ).toEqual([
      { conversation_id: 'gone', hasta_sent_at: 250 },
      { conversation_id: 'empty', hasta_sent_at: 0 },
    ]);
  });

  it('takes along what a deletion still has to tell, and nothing that others could have written', () => {
    const say = (id: string) => `'{"event":"send_message","payload":{"text":"${id}"}}'`;
    oldDatabase(19, (connection) => {
      connection.exec(`
        INSERT INTO messages
          (id, conversation_id, sender_id, receiver_id, group_id, text, sent_at, is_local, edited_at) VALUES
          ('m1', 'ana_bea', 'ana', 'bea', NULL, 'Hola', 100, 1, NULL),
          ('m2', 'g1', 'ana', 'g1', 'g1', 'Hola', 100, 1, NULL),
          ('m3', 'ana_bea', 'bea', 'ana', NULL, 'Hola', 100, 0, NULL),
          ('sin-confirmar:m1', '', '', '', NULL, ${say('corrected')}, 0, 0, 7),
          ('sin-confirmar:m2', '', '', '', NULL, '{}', 0, 0, NULL),
          ('sin-confirmar:m3', '', '', '', NULL, ${say('corrected')}, 0, 0, 7),
          ('sin-confirmar:ana_bea', '', '', '', NULL, ${say('corrected')}, 0, 0, 7),
          ('sin-confirmar:!', 'ana_bea', 'bea', 'ana', NULL, ${say('received')}, 0, 0, NULL),
          ('sin-confirmar:?', '', '', '', NULL, ${say('deleted early')}, 1700000000000, 0, 7);
      `);
    });
    manager.abrirPara('ana');
    const notes = manager.all('SELECT event, about, payload FROM unconfirmed ORDER BY about', []);
    expect(notes.map((note) => ({ ...note, payload: JSON.parse(String(note.payload)) }))).toEqual([
      {
        event: 'delete_message',
        about: 'm1',
        payload: { message_id: 'm1', deleter_id: 'ana', receiver_id: 'bea' },
      },
      {
        event: 'delete_message',
        about: 'm2',
        payload: { message_id: 'm2', deleter_id: 'ana', receiver_id: 'g1', group_id: 'g1' },
      },
    ]);
    expect(manager.all('SELECT id FROM messages ORDER BY id', []).map(({ id }) => id)).toEqual([
      'm1',
      'm2',
      'm3',
      'sin-confirmar:!',
      'sin-confirmar:?',
    ]);
  });

  it('brings back what was dated in the future', () => {
    oldDatabase(20, (connection) => {
      connection.exec(`
        INSERT INTO messages (id, conversation_id, sender_id, receiver_id, text, sent_at)
          VALUES ('m1', 'ana_bea', 'bea', 'ana', '', 8.7e15), ('m2', 'ana_bea', 'bea', 'ana', '', 250);
        INSERT INTO deleted_conversations VALUES ('ahead', 9000, 8.7e15), ('behind', 9000, 8000);
      `);
    });
    manager.abrirPara('ana');
    expect(manager.getMessage('m1')?.sent_at).toBeLessThanOrEqual(Date.now());
    expect(manager.getMessage('m2')?.sent_at).toBe(250);
    const marks = manager.all('SELECT hasta_sent_at AS mark FROM deleted_conversations', []);
    expect(marks).toEqual([{ mark: 9000 }, { mark: 8000 }]);
  });

  it('takes columns that are there already only where a migration allows it', () => {
    oldDatabase(12, (connection) => {
      connection.exec('ALTER TABLE messages ADD COLUMN send_status TEXT');
      connection.exec('ALTER TABLE messages ADD COLUMN forwarded INTEGER');
    });
    manager.abrirPara('ana');
    expect(schemaOf(manager)).toEqual(SCHEMA);
  });

  it('stays at the last version that worked when a migration fails', () => {
    const addColumn = 'ALTER TABLE messages ADD COLUMN audio_translation_status TEXT';
    oldDatabase(2, (connection) => connection.exec(addColumn));
    for (const opening of ['first', 'second']) {
      expect(() => manager.abrirPara('ana'), opening).toThrow(
        'Migración 3 (audio_translation_fields) falló: SqliteError: duplicate column name',
      );
      expect(manager.isReady()).toBe(false);
    }
    const connection = openEncryptedDatabase(path, key);
    expect(getCurrentVersion(connection)).toBe(2);
    // The first column of the migration went with the rest of it.
    expect(() => connection.prepare('SELECT translated_audio_path FROM messages')).toThrow();
    connection.close();
  });

  it('leaves the database of a newer application alone', () => {
    oldDatabase(NEWEST, (connection) => connection.exec('UPDATE schema_version SET version = 28'));
    const before = readFileSync(path);
    expect(() => manager.abrirPara('ana')).toThrow(
      '⚠️ Versión de BD (28) es mayor que versión de la app (27).',
    );
    expect(readFileSync(path).equals(before)).toBe(true);
  });
});

describe('what an ended process left half done', () => {
  it('is put right at the next opening', () => {
    manager.abrirPara('ana');
    const halfLoaded = { file_status: 'downloading', file_download_progress: 40 } as const;
    manager.insertMessage(messageRow('m1', halfLoaded));
    manager.insertMessage(messageRow('m2', { file_status: 'downloaded' }));
    for (const [id, state] of ['grabando', 'pausada', 'subiendo'].entries()) {
      const columns = 'id, file_path, name, state, created_at, updated_at';
      manager.run(`INSERT INTO meeting_recordings (${columns}) VALUES (?, '', '', ?, 1, 1)`, [
        id,
        state,
      ]);
    }
    manager.abrirPara('ana');
    expect(manager.getMessage('m1'), 'still the same opening').toMatchObject(halfLoaded);

    manager.close();
    manager.abrirPara('ana');
    const reset = { file_status: 'pending', file_download_progress: 0 };
    expect(manager.getMessage('m1')).toMatchObject(reset);
    expect(manager.getMessage('m2')).toMatchObject({ file_status: 'downloaded' });
    expect(
      manager.all('SELECT state, updated_at > 1 AS is_changed FROM meeting_recordings', []),
    ).toEqual([
      { state: 'guardada', is_changed: 1 },
      { state: 'guardada', is_changed: 1 },
      { state: 'subiendo', is_changed: 0 },
    ]);
  });
});

const OLD_ROWS = `
  INSERT INTO messages (id, conversation_id, sender_id, receiver_id, text, sent_at)
    VALUES ('m1', 'ana_bea', 'bea', 'ana', 'Hola', 100);
  INSERT INTO conversations (id, user_id, username) VALUES ('ana_bea', 'bea', 'bea');
  INSERT INTO groups (id, name, created_by, created_at, updated_at) VALUES ('g1', 'Equipo', 'ana', 1, 1);
  INSERT INTO group_members (group_id, user_id, username, joined_at) VALUES ('g1', 'bea', 'bea', 1);
`;

/** The database of an earlier version, with what the change is about. */
function oldDatabase(version: number, fill: (connection: Connection) => void): void {
  const connection = createOldDatabase(path, version, key);
  fill(connection);
  connection.close();
}

function schemaOf(database: DatabaseManager): Record<string, string> {
  const tables = database.all(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%'",
    [],
  );
  return Object.fromEntries(
    tables.map(({ name }) => {
      const columns = database.all('SELECT * FROM pragma_table_info(?)', [name ?? '']);
      return [name, columns.map(describeColumn).join(', ')];
    }),
  );
}

function describeColumn(column: Record<string, unknown>): string {
  const parts = [
    column.name,
    column.type,
    column.notnull ? '!' : '',
    column.dflt_value === null ? '' : `=${column.dflt_value}`,
    column.pk ? `#${column.pk}` : '',
  ];
  return parts.filter(Boolean).join(' ');
}

function indexesOf(database: DatabaseManager): string[] {
  return database
    .all("SELECT name, tbl_name, sql FROM sqlite_master WHERE type = 'index' AND sql <> ''", [])
    .map(({ name, tbl_name, sql }) => {
      const columns = String(sql).trim().replaceAll(/\s+/g, ' ').split(`${tbl_name} (`)[1];
      return `${name} ${tbl_name} (${columns}`;
    });
}

function storedVersion(): unknown {
  return manager.get('SELECT version FROM schema_version', [])?.version;
}
