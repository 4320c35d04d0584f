import type { MeetingParticipantRow, MeetingRow, SqlValue } from '../../bridge';
import { logger } from '../core/log';
import type {
  KnownPasscode,
  MeetingParticipantRecord,
  MeetingRange,
  MeetingRecord,
  MeetingRsvp,
  MeetingStatus,
} from '../core/meetings';
import { serviceNow } from '../core/times';
import { type AccountDatabase, accountDatabase, hasDatabase } from './accountDatabase';
import {
  toMeetingRecord,
  toMeetingRow,
  toParticipantRecord,
  toParticipantRow,
} from './meetingRows';

export type CancelledMeeting = Pick<MeetingRow, 'id' | 'title' | 'ends_at'>;

const MAX_VALUES_PER_STATEMENT = 900;
const DAY_MS = 24 * 60 * 60_000;
const KEPT_AFTER_END_MS = 30 * DAY_MS;
/** The service tells a passcode only once, and a meeting that isn't listed may come back. */
const KEPT_WITH_PASSCODE_MS = 3 * 365 * DAY_MS;

/** Takes `windowValues`. */
const SHOWN_IN_WINDOW = 'deleted_at IS NULL AND starts_at <= ? AND ends_at >= ?';
/** Takes a list of ids as JSON, so that its length doesn't matter. */
const IN_LIST = 'IN (SELECT value FROM json_each(?))';

/**
 * What this computer remembers of the account's meetings. It can always be had from the service
 * again, but for the passcodes, so a failure is only logged: reads answer nothing, writes false.
 */
export class MeetingsDatabase {
  private static readonly instance = new MeetingsDatabase();

  static getInstance(): MeetingsDatabase {
    return MeetingsDatabase.instance;
  }

  async all<Row>(sql: string, values: SqlValue[] = [], db = accountDatabase()): Promise<Row[]> {
    if (!hasDatabase()) return [];
    const answer = await db.all(sql, values);
    if (answer.success) return answer.data as Row[];
    logger.general.error('[MeetingsDatabase] Error en consulta:', answer.error);
    return [];
  }

  async run(sql: string, values: SqlValue[] = [], db = accountDatabase()): Promise<boolean> {
    if (!hasDatabase()) return false;
    const answer = await db.run(sql, values);
    if (!answer.success) {
      logger.general.error('[MeetingsDatabase] Error ejecutando SQL:', answer.error);
    }
    return answer.success;
  }

  /** Those that overlap the range, by their start. */
  getMeetings(range: MeetingRange = {}): Promise<MeetingRecord[]> {
    const withCancelled = range.includeCancelled === false ? 0 : 1;
    return this.read(`${SHOWN_IN_WINDOW} AND (? OR status <> 'cancelled') ORDER BY starts_at`, [
      ...windowValues(range),
      withCancelled,
    ]);
  }

  /** Also one that was deleted here. */
  async getMeeting(id: string): Promise<MeetingRecord | null> {
    const [meeting] = await this.read('id = ?', [id]);
    return meeting ?? null;
  }

  /** Also one that was deleted here. */
  async getMeetingByCode(joinCode: string): Promise<MeetingRecord | null> {
    const [meeting] = await this.read('join_code = ?', [joinCode]);
    return meeting ?? null;
  }

  async isCodeTaken(joinCode: string): Promise<boolean> {
    const found = await this.all('SELECT 1 FROM meetings WHERE join_code = ?', [joinCode]);
    return found.length > 0;
  }

  async getParticipants(meetingId: string): Promise<MeetingParticipantRecord[]> {
    const participants = await this.getParticipantsFor([meetingId]);
    return participants.get(meetingId) ?? [];
  }

  /** By meeting; one without participants is missing. */
  async getParticipantsFor(
    meetingIds: string[],
    db = accountDatabase(),
  ): Promise<Map<string, MeetingParticipantRecord[]>> {
    const participants = new Map<string, MeetingParticipantRecord[]>();
    if (meetingIds.length === 0) return participants;
    const rows = await this.all<MeetingParticipantRow>(
      `SELECT * FROM meeting_participants WHERE meeting_id ${IN_LIST}`,
      [JSON.stringify(meetingIds)],
      db,
    );
    for (const row of rows) {
      const participant = toParticipantRecord(row);
      const ofMeeting = participants.get(row.meeting_id);
      if (ofMeeting) ofMeeting.push(participant);
      else participants.set(row.meeting_id, [participant]);
    }
    return participants;
  }

  /** By meeting; one whose passcode isn't known here is missing. */
  async getPasscodes(meetingIds: string[]): Promise<Map<string, KnownPasscode>> {
    if (meetingIds.length === 0) return new Map();
    const rows = await this.all<{ id: string; passcode: string; madeAt: number | null }>(
      `SELECT id, passcode, passcode_made_at AS madeAt FROM meetings WHERE passcode IS NOT NULL AND id ${IN_LIST}`,
      [JSON.stringify(meetingIds)],
    );
    return new Map(
      rows.map(({ id, passcode, madeAt }) => [
        id,
        { passcode, passcodeMadeAt: madeAt ?? undefined },
      ]),
    );
  }

  async upsertMeeting(meeting: MeetingRecord): Promise<boolean> {
    const db = accountDatabase();
    const isStored = await this.storeMeetings([meeting], db);
    if (isStored) await this.storeParticipants([meeting], db);
    return isStored;
  }

  replaceParticipants(meetingId: string, participants: MeetingParticipantRecord[]): Promise<void> {
    return this.storeParticipants([{ id: meetingId, participants }], accountDatabase());
  }

  /** Of these, the ones that were still expected. From now on they are known as cancelled. */
  takeCancelled(ids: string[]): Promise<CancelledMeeting[]> {
    return this.all(
      `UPDATE meetings SET status = 'cancelled'
      WHERE id ${IN_LIST} AND status IN ('scheduled', 'live') RETURNING id, title, ends_at`,
      [JSON.stringify(ids)],
    );
  }

  softDeleteMeeting(id: string): Promise<boolean> {
    const now = serviceNow();
    return this.run('UPDATE meetings SET deleted_at = ?, updated_at = ? WHERE id = ?', [
      now,
      now,
      id,
    ]);
  }

  updateStatus(id: string, status: MeetingStatus): Promise<boolean> {
    return this.change(id, 'status', status);
  }

  setPasscode(id: string, passcode: string, madeAt?: number): Promise<boolean> {
    return this.run(
      'UPDATE meetings SET passcode = ?, passcode_made_at = ?, updated_at = ? WHERE id = ?',
      [passcode, madeAt ?? null, Date.now(), id],
    );
  }

  updateRsvp(id: string, rsvp?: MeetingRsvp): Promise<boolean> {
    return this.change(id, 'my_rsvp', rsvp ?? null);
  }

  /**
   * Remembers a whole listing of the service. What is stored of the same range but was not listed any
   * more counts as deleted.
   */
  async replaceAll(meetings: MeetingRecord[], range: MeetingRange = {}): Promise<void> {
    const db = accountDatabase();
    const listed = [...new Map(meetings.map((meeting) => [meeting.id, meeting])).values()];
    if (range.from !== undefined || range.to !== undefined) {
      await this.run(
        `UPDATE meetings SET deleted_at = ? WHERE ${SHOWN_IN_WINDOW} AND NOT id ${IN_LIST}`,
        [serviceNow(), ...windowValues(range), JSON.stringify(listed.map(({ id }) => id))],
        db,
      );
    }
    await this.storeMeetings(listed, db);
    await this.storeParticipants(listed, db);
  }

  /** Forgets meetings that ended long ago, or were deleted then. */
  async prune(): Promise<void> {
    const db = accountDatabase();
    const isOld = `min(ends_at, ifnull(deleted_at, ends_at)) <
      CASE WHEN passcode IS NULL THEN ? ELSE ? END`;
    // This computer's clock may be wrong for a while.
    const now = serviceNow();
    const limits = [now - KEPT_AFTER_END_MS, now - KEPT_WITH_PASSCODE_MS];
    await this.run(
      `DELETE FROM meeting_participants
      WHERE meeting_id IN (SELECT id FROM meetings WHERE ${isOld})`,
      limits,
      db,
    );
    await this.run(`DELETE FROM meetings WHERE ${isOld}`, limits, db);
  }

  private async read(condition: string, values: SqlValue[]): Promise<MeetingRecord[]> {
    const db = accountDatabase();
    const sql = `SELECT * FROM meetings WHERE ${condition}`;
    const rows = await this.all<MeetingRow>(sql, values, db);
    const participants = await this.getParticipantsFor(
      rows.map(({ id }) => id),
      db,
    );
    return rows.map((row) => toMeetingRecord(row, participants.get(row.id) ?? []));
  }

  private change(id: string, column: 'status' | 'my_rsvp', value: string | null): Promise<boolean> {
    return this.run(`UPDATE meetings SET ${column} = ?, updated_at = ? WHERE id = ?`, [
      value,
      Date.now(),
      id,
    ]);
  }

  private storeMeetings(meetings: MeetingRecord[], db: AccountDatabase): Promise<boolean> {
    const rows = meetings.map(toMeetingRow);
    return this.insert('INSERT INTO meetings', rows, UPDATE_KNOWN_MEETING, db);
  }

  private async storeParticipants(
    listed: Pick<MeetingRecord, 'id' | 'participants'>[],
    db: AccountDatabase,
  ): Promise<void> {
    // Each has at least its organizer: the others came from a list, which leaves their people out.
    const meetings = listed.filter(({ participants }) => participants.length > 0);
    if (meetings.length === 0) return;
    await this.run(
      `DELETE FROM meeting_participants WHERE meeting_id ${IN_LIST}`,
      [JSON.stringify(meetings.map(({ id }) => id))],
      db,
    );
    const rows = meetings.flatMap(({ id, participants }) =>
      participants.map((participant) => toParticipantRow(id, participant)),
    );
    // Of several with one key the first stays.
    await this.insert('INSERT OR IGNORE INTO meeting_participants', rows, '', db);
  }

  /** Answers whether all were stored. Where one row is refused, so are its neighbours, but no more. */
  private async insert(
    command: string,
    rows: object[],
    ending: string,
    db: AccountDatabase,
  ): Promise<boolean> {
    const columns = Object.keys(rows[0] ?? {});
    const marks = `(${columns.map(() => '?').join(', ')})`;
    const rowsPerStatement = Math.floor(MAX_VALUES_PER_STATEMENT / columns.length);
    let areStored = true;
    for (let start = 0; start < rows.length; start += rowsPerStatement) {
      const slice = rows.slice(start, start + rowsPerStatement);
      const sql = `${command} (${columns.join(', ')}) VALUES ${slice.map(() => marks).join(', ')}`;
      const isStored = await this.run(`${sql} ${ending}`, slice.flatMap(Object.values), db);
      areStored &&= isStored;
    }
    return areStored;
  }
}

/**
 * The passcode comes only once, and goes when another device has made it anew: an older answer says nothing of it.
 * A meeting that is listed again is no longer deleted.
 */
const UPDATE_KNOWN_MEETING = `
  ON CONFLICT (id) DO UPDATE SET
    join_code = excluded.join_code,
    title = excluded.title,
    description = excluded.description,
    organizer_user_id = excluded.organizer_user_id,
    organizer_name = excluded.organizer_name,
    starts_at = excluded.starts_at,
    ends_at = excluded.ends_at,
    timezone = excluded.timezone,
    recurrence = excluded.recurrence,
    join_url = excluded.join_url,
    passcode = CASE
      WHEN excluded.passcode_made_at < passcode_made_at THEN passcode
      WHEN excluded.passcode IS NULL AND excluded.passcode_made_at > passcode_made_at THEN NULL
      ELSE COALESCE(excluded.passcode, passcode)
    END,
    passcode_made_at = COALESCE(
      max(excluded.passcode_made_at, passcode_made_at), excluded.passcode_made_at, passcode_made_at
    ),
    lobby_enabled = excluded.lobby_enabled,
    guests_allowed = excluded.guests_allowed,
    translation_enabled = excluded.translation_enabled,
    translation_control = excluded.translation_control,
    link_enabled = excluded.link_enabled,
    languages = excluded.languages,
    status = excluded.status,
    my_rsvp = excluded.my_rsvp,
    updated_at = excluded.updated_at,
    deleted_at = NULL
`;

function windowValues({
  from = Number.MIN_SAFE_INTEGER,
  to = Number.MAX_SAFE_INTEGER,
}: MeetingRange): SqlValue[] {
  return [to, from];
}
