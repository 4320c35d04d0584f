import type { MeetingRecordingRow, RecordingState, SqlValue } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { defaultRecordingName } from './defaultRecordingName';

const STATES: readonly RecordingState[] = [
  'grabando',
  'pausada',
  'guardada',
  'subiendo',
  'encargada',
  'lista',
  'fallida',
];

/** What a person wants of a recording. */
export interface ActasOrder {
  /** Spoken languages, the main one first. */
  idiomas: string[];
  idiomaDelActa?: string;
  conActa: boolean;
  correoDelActa?: string;
}

/** A meeting that was recorded on this computer. */
export interface MeetingRecording {
  /** When it began, in milliseconds. */
  id: number;
  ruta: string;
  nombre: string;
  nota?: string;
  /** Seconds. */
  duracion: number;
  /** 0 until it is stopped, and after a stop that nobody lived to write down. */
  bytes: number;
  estado: RecordingState;
  idiomas?: string[];
  idiomaDelActa?: string;
  conActa: boolean;
  trabajoId?: number;
  trabajoAbiertoEn?: number;
  subidoHasta?: number;
  motivoDelFallo?: string;
}

export type NewRecording = Pick<
  MeetingRecording,
  'id' | 'ruta' | 'nombre' | 'duracion' | 'bytes' | 'estado'
>;

const SELECT = `SELECT id, file_path, name, note, duration_seconds, bytes, state, sources,
  acta_language, with_acta, acta_email, job_id, job_opened_at, uploaded_up_to, failure_reason,
  created_at, updated_at FROM meeting_recordings`;

/** The recordings of the signed-in account. A read that fails answers nothing, a write throws. */
export const GrabacionesDatabase = {
  async leer(sql: string, values: SqlValue[] = []): Promise<MeetingRecordingRow[]> {
    if (!desktopApi.db) return [];
    try {
      const answer: unknown = await desktopApi.db.all(sql, values);
      const rows = Array.isArray(answer) ? answer : (answer as { data?: unknown }).data;
      return (rows ?? []) as MeetingRecordingRow[];
    } catch (error) {
      logger.general.error('[GrabacionesDatabase] Error leyendo:', error);
      return [];
    }
  },

  /** Answers how many rows changed. */
  async escribir(sql: string, values: SqlValue[] = []): Promise<number> {
    if (!desktopApi.db) throw new Error('Sin puente no se pueden guardar grabaciones');
    const answer = await desktopApi.db.run(sql, values);
    if (!answer.success) throw new Error(answer.error || 'La escritura no se hizo');
    return answer.data?.changes ?? 0;
  },

  /** Newest first. */
  todas: () => read('ORDER BY created_at DESC'),

  async una(id: number): Promise<MeetingRecording | undefined> {
    return (await read('WHERE id = ?', id))[0];
  },

  async laDelTrabajo(jobId: number): Promise<MeetingRecording | undefined> {
    return (await read('WHERE job_id = ?', jobId))[0];
  },

  /** Oldest first. */
  lasQueEstabanSubiendo: () => read("WHERE state = 'subiendo' ORDER BY created_at"),

  async empezar({ id, ruta, nombre, duracion, bytes, estado }: NewRecording): Promise<void> {
    await GrabacionesDatabase.escribir(
      `INSERT OR REPLACE INTO meeting_recordings
         (id, file_path, name, duration_seconds, bytes, state, with_acta, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, 0, ?, ?)`,
      [id, ruta, nombre, duracion, bytes, estado, id, Date.now()],
    );
  },

  apuntarLoGrabado: (id: number, seconds: number, bytes: number) =>
    update(id, 'duration_seconds = ?, bytes = ?', seconds, bytes),

  /** Without a reason an earlier one goes. */
  cambiarDeEstado: (id: number, state: RecordingState, reason?: string) =>
    update(id, 'state = ?, failure_reason = ?', state, reason ?? null),

  apuntarLaNota: (id: number, text: string) => update(id, 'note = ?', text.trim() || null),
  renombrar: (id: number, name: string) => update(id, 'name = ?', name),

  apuntarElEncargo: (id: number, order: ActasOrder) =>
    update(
      id,
      'sources = ?, acta_language = ?, with_acta = ?, acta_email = ?',
      JSON.stringify(order.idiomas),
      order.idiomaDelActa ?? null,
      order.conActa ? 1 : 0,
      order.correoDelActa ?? null,
    ),

  apuntarElTrabajo: (id: number, jobId: number, openedAt: number) =>
    update(
      id,
      "job_id = ?, job_opened_at = ?, uploaded_up_to = 0, state = 'subiendo'",
      jobId,
      openedAt,
    ),

  /** Never goes back. Answers whether it went on. */
  async avanzarLaSubida(id: number, offset: number): Promise<boolean> {
    const changes = await GrabacionesDatabase.escribir(
      `UPDATE meeting_recordings SET uploaded_up_to = ?, updated_at = ?
       WHERE id = ? AND (uploaded_up_to IS NULL OR uploaded_up_to < ?)`,
      [offset, Date.now(), id, offset],
    );
    return changes > 0;
  },

  corregirLaSubida: (id: number, offset: number) => update(id, 'uploaded_up_to = ?', offset),

  /** What was ordered stays written down, for the next order. */
  olvidarElTrabajo: (id: number, reason?: string) =>
    update(
      id,
      `job_id = NULL, job_opened_at = NULL, uploaded_up_to = NULL, state = 'fallida',
       failure_reason = ?`,
      reason ?? null,
    ),

  async olvidar(id: number): Promise<void> {
    await GrabacionesDatabase.escribir('DELETE FROM meeting_recordings WHERE id = ?', [id]);
  },
};

function toMeetingRecording(row: MeetingRecordingRow): MeetingRecording {
  return {
    id: row.id,
    ruta: row.file_path,
    // Found on the disk without a row.
    nombre: row.name || defaultRecordingName(row.id),
    nota: row.note ?? undefined,
    duracion: row.duration_seconds,
    bytes: row.bytes,
    estado: toState(row.state),
    idiomas: toLanguages(row.sources),
    idiomaDelActa: row.acta_language ?? undefined,
    conActa: row.with_acta === 1,
    trabajoId: row.job_id ?? undefined,
    trabajoAbiertoEn: row.job_opened_at ?? undefined,
    subidoHasta: row.uploaded_up_to ?? undefined,
    motivoDelFallo: row.failure_reason ?? undefined,
  };
}

async function read(which: string, ...values: SqlValue[]): Promise<MeetingRecording[]> {
  return (await GrabacionesDatabase.leer(`${SELECT} ${which}`, values)).map(toMeetingRecording);
}

async function update(id: number, changes: string, ...values: SqlValue[]): Promise<void> {
  const sql = `UPDATE meeting_recordings SET ${changes}, updated_at = ? WHERE id = ?`;
  await GrabacionesDatabase.escribir(sql, [...values, Date.now(), id]);
}

function toState(stored: string): RecordingState {
  const state = STATES.find((one) => one === stored);
  if (!state) {
    logger.general.error('[GrabacionesDatabase] Estado desconocido en la base:', stored);
  }
  return state ?? 'fallida';
}

function toLanguages(stored: string | null): string[] | undefined {
  if (!stored) return undefined;
  try {
    const codes: unknown = JSON.parse(stored);
    const isList = Array.isArray(codes) && codes.every((code) => code && typeof code === 'string');
    return isList ? codes : undefined;
  } catch {
    logger.general.warn('[GrabacionesDatabase] Idiomas ilegibles en la base, se piden de nuevo');
    return undefined;
  }
}
