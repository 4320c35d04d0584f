import { API_URL } from '../../../core/constants';
import { toBase64 } from '../../../core/helpers';
import {
  type ApiResult,
  apiClient,
  asList,
  asRecord,
  beginOnce,
  fetchFile,
  finiteNumber,
  hasAnswer,
  isVerdict,
  nonEmptyText,
} from '../../../core/net';
import { getAuthToken } from '../../../core/session';
import type { ActasOrder } from '../../../store';
import { type ActasJob, toActasJob } from './actasJob';

const PAGE_LENGTH = 20;
const RESUME_CHUNK_BYTES = 1024 * 1024;
const CHECK_TIMEOUT_MS = 60_000;
const DOWNLOAD_TIMEOUT_MS = 120_000;

export interface NewJob extends ActasOrder {
  filename: string;
  bytes: number;
}

/** Where the audio of a new job goes, and how. */
export interface JobUploadTicket {
  id: number;
  url: string;
  complete: string;
  metodo: string;
  offset: number;
  chunkBytes: number;
  maxBytes: number;
  maxSeconds: number;
  /** By this computer's clock, in milliseconds. */
  abiertoEn: number;
}

export type MinutesFormat = 'acta.pdf' | 'acta.md';

/** The service said no, or nothing at all: then `estado` is 0. */
export class FalloDelServidor extends Error {
  override readonly name = 'FalloDelServidor';

  constructor(
    readonly estado: number,
    /** The catalogues have words for most of them. */
    readonly codigo: string,
    /** How much of the audio the service has, where it says that some is missing. */
    readonly offset?: number,
  ) {
    super(`${estado} ${codigo}`);
  }
}

/** `isTaken` tells of a job whether it belongs to another recording. */
export async function openJob(
  job: NewJob,
  isTaken: (id: number) => Promise<boolean>,
): Promise<JobUploadTicket> {
  const { idiomas, idiomaDelActa, conActa } = job;
  const email = job.correoDelActa?.trim();
  const body = {
    kind: 'audio',
    filename: job.filename,
    bytes: job.bytes,
    sources: idiomas,
    with_acta: conActa,
    ...(conActa && idiomas.length > 1 && idiomaDelActa && { acta_language: idiomaDelActa }),
    ...(email && { acta_email: email }),
  };
  const opened = await beginOnce<{ readTicket(): JobUploadTicket }>(
    `minutes ${JSON.stringify(body)}`,
    async () => {
      const result = await apiClient.post('/jobs', body, { retry: false });
      const { success } = result;
      const readTicket = () => toTicket(succeeded(result));
      return { success, unanswered: !isVerdict(result), readTicket };
    },
    async () => {
      const { trabajos } = await listJobs();
      for (const { id, nombre, estado } of trabajos) {
        const isOpen = estado === 'uploading' && nombre === job.filename;
        if (isOpen && !(await isTaken(id))) return { readTicket: () => ticketOf(id) };
      }
      return undefined;
    },
  );
  return opened.readTicket();
}

/** The one of its opening isn't kept, but a job always takes its audio in this way. */
export function ticketOf(id: number): JobUploadTicket {
  return {
    id,
    url: `/api/jobs/${id}/upload`,
    complete: `/api/jobs/${id}/complete`,
    metodo: 'PATCH',
    offset: 0,
    chunkBytes: RESUME_CHUNK_BYTES,
    maxBytes: 0,
    maxSeconds: 0,
    abiertoEn: Date.now(),
  };
}

function toTicket(answer: unknown): JobUploadTicket {
  const { id, upload } = asRecord(answer);
  if (typeof id !== 'number') throw new Error('El servidor abrió un trabajo sin id');
  const { url, complete, method, offset, chunk_bytes, max_bytes, max_seconds } = asRecord(upload);
  const chunkBytes = Number(chunk_bytes);
  const [uploadPath, completePath] = [url, complete].map(nonEmptyText);
  if (!uploadPath || !completePath || !(chunkBytes > 0)) {
    throw new Error('El servidor abrió el trabajo sin decir cómo subir el audio');
  }
  return {
    id,
    url: uploadPath,
    complete: completePath,
    metodo: nonEmptyText(method) ?? 'PATCH',
    offset: Number(offset) || 0,
    chunkBytes,
    maxBytes: Number(max_bytes) || 0,
    maxSeconds: Number(max_seconds) || 0,
    abiertoEn: Date.now(),
  };
}

export async function listJobs(
  cursor?: string,
): Promise<{ trabajos: ActasJob[]; siguiente?: string }> {
  const before = cursor ? `&before=${encodeURIComponent(cursor)}` : '';
  const page = asRecord(succeeded(await apiClient.get(`/jobs?limit=${PAGE_LENGTH}${before}`)));
  const trabajos = asList(page.jobs).flatMap((wire) => toActasJob(wire) ?? []);
  return { trabajos, siguiente: nonEmptyText(page.next) };
}

/** Jobs can't be read by themselves. Absent when the service has none of that number. */
export async function findJob(id: number): Promise<ActasJob | undefined> {
  let cursor: string | undefined;
  do {
    const { trabajos, siguiente } = await listJobs(cursor);
    const job = trabajos.find((one) => one.id === id);
    if (job) return job;
    // The newest come first.
    cursor = trabajos.some((one) => one.id < id) ? undefined : siguiente;
  } while (cursor);
  return undefined;
}

/** All of the audio is there: the service may check it. */
export async function completeJob(_id: number, complete: string): Promise<void> {
  const { path } = parseJobPath(complete);
  succeeded(await apiClient.post(path, undefined, { timeout: CHECK_TIMEOUT_MS }));
}

/** Has the audio checked again that the service already holds. */
export async function retryJob(id: number): Promise<void> {
  succeeded(await apiClient.post(`/jobs/${id}/retry`, undefined, { timeout: CHECK_TIMEOUT_MS }));
}

export async function downloadJobResult(
  id: number,
  format: MinutesFormat,
): Promise<{ base64: string; nombre: string }> {
  const token = getAuthToken();
  if (!token) throw new FalloDelServidor(401, 'SIN_SESION');
  const address = `${API_URL}/jobs/${id}/result?format=${format}`;
  const headers = { Authorization: `Bearer ${token}` };
  const answer = await fetchFile(address, { headers }, DOWNLOAD_TIMEOUT_MS);
  if (!answer.ok) throw new FalloDelServidor(answer.status, `HTTP_${answer.status}`);
  return {
    base64: await toBase64(await answer.blob()),
    nombre: format.replace('acta.', `acta-${id}.`),
  };
}

/** What the service names as a path goes into requests with the session's token: only known ones may. */
export function parseJobPath(given: string): {
  path: string;
  trabajo: number;
  tipo: 'upload' | 'complete';
} {
  const path = given.replace(/^\/api\//, '/');
  const [, digits, tipo] = /^\/jobs\/(\d+)\/(upload|complete)$/.exec(path) ?? [];
  if (!digits) {
    throw new Error(`El servidor dio una ruta de subida que no reconozco: ${given}`);
  }
  const trabajo = Number(digits);
  if (!Number.isSafeInteger(trabajo) || trabajo <= 0) {
    throw new Error(`El servidor dio un número de trabajo que no puedo usar: ${digits}`);
  }
  return { path, trabajo, tipo: tipo as 'upload' | 'complete' };
}

function succeeded(result: ApiResult): unknown {
  if (result.success) return result.data;
  // Why no answer came is told in the engine's words, which are none for people.
  if (!hasAnswer(result)) throw new FalloDelServidor(0, 'SIN_RED');
  const { status, error, data } = result;
  const body = asRecord(data);
  const code = nonEmptyText(body.error) ?? error;
  throw new FalloDelServidor(status, code || `HTTP_${status}`, finiteNumber(body.offset));
}
