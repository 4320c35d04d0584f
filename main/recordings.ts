import {
  appendFileSync,
  createReadStream,
  existsSync,
  readdirSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { copyFile, open, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { DesktopShell, ShellWindow } from '../shell/desktopShell';
import { failureMessage } from './failureMessage';
import { type AccountFiles, lastPathPart, NOT_ALLOWED } from './files';
import { type JobsService, urlDelTrabajo } from './jobsAddress';
import { cleanAccountId } from './store/keyFile';

const UPLOAD_TIMEOUT_MS = 60_000;
const MAX_MINUTES_BASE64_LENGTH = 67_108_864;
/** Chunks are shorter; what is longer is read while it is sent. */
const LONGEST_HELD_BYTES = 4 * 1024 * 1024;
const SLICE_BYTES = 64 * 1024;

const NO_PATH = { success: false, error: 'ruta requerida' } as const;

export interface RecordingNeeds {
  files: AccountFiles;
  /** The save dialog belongs to it. */
  mainWindow: () => ShellWindow | null;
  jobs: JobsService;
}

/**
 * Meeting recordings: a page records, and says which bytes go to which job; the file itself is kept,
 * read and sent here. It can be hours long, so it is never held whole for sending.
 */
export function registerRecordings(shell: DesktopShell, needs: RecordingNeeds): void {
  const { ipc, dialogs } = shell;
  const { files, mainWindow, jobs } = needs;
  /** Used again for each chunk: new memory would pile up faster than it is cleared away. */
  const chunkMemory: Buffer[] = [];
  const takeMemory = (bytes: number) => {
    const memory = chunkMemory.pop();
    return memory && memory.length >= bytes ? memory : Buffer.allocUnsafeSlow(bytes);
  };

  ipc.handle('actas:nueva-grabacion', (_page, recordingId) => {
    if (!Number.isFinite(recordingId)) return { success: false, error: 'id requerido' };
    try {
      const folder = files.carpetaDeLaCuenta('meeting_recordings');
      const path = files.joinSafeName(folder, `reunion_${Math.floor(recordingId)}.webm`);
      if (path === null) return NOT_ALLOWED;
      writeFileSync(path, '');
      return { success: true, ruta: path };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'mkdir failed') };
    }
  });

  ipc.handle('actas:anadir-trozo', (_page, text, chunk) => {
    if (typeof text !== 'string') return NO_PATH;
    const path = files.esDeLosDatos(text);
    if (path === null) return NOT_ALLOWED;
    if (!(chunk instanceof Uint8Array)) return { success: false, error: 'trozo no es binario' };
    try {
      appendWhole(path, chunk);
      return { success: true, bytes: statSync(path).size };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'append failed') };
    }
  });

  ipc.handle('actas:leer-rango', async (_page, text, offset, length) => {
    const refusal = refuseRange(text, offset, length);
    if (refusal) return refusal;
    const path = files.esDeLosDatos(text);
    if (path === null) return NOT_ALLOWED;
    try {
      return { success: true, ...(await readRange(path, offset, length)) };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'read failed') };
    }
  });

  ipc.handle('actas:subir-trozo', async (_page, text, offset, length, jobId, method, token) => {
    const refusal = refuseRange(text, offset, length);
    if (refusal) return refusal;
    if (!isToken(token)) return { success: false, error: 'testigo inválido' };
    const path = files.esDeLosDatos(text);
    if (path === null) return NOT_ALLOWED;
    try {
      const address = urlDelTrabajo(jobs, jobId, 'upload');
      if (method !== 'PATCH' && method !== 'PUT') {
        throw new Error(`«${method}» no es un método que pueda usar para subir`);
      }
      const range = wholeRange(offset, length, (await stat(path)).size);
      if (range.length === 0) return { success: false, error: 'nada que mandar en ese rango' };

      const { sendUpload } = await import('./outside');
      const memory = range.length > LONGEST_HELD_BYTES ? null : takeMemory(range.length);
      const { statusCode, body } = await sendUpload(address, {
        method,
        headers: {
          Authorization: `Bearer ${token}`,
          'Content-Type': 'application/octet-stream',
          'X-Offset': String(range.start),
          'Content-Length': String(range.length),
        },
        body: memory ? inSlices(await fill(memory, path, range)) : streamRange(path, range),
        signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
      });
      const cuerpo = jsonOrNull(await body.text());
      // A request that failed may still be reading from its own.
      if (memory) chunkMemory.push(memory);
      return { success: true, status: statusCode, cuerpo };
    } catch (error) {
      return { success: false, seCortoLaRed: true, error: failureMessage(error, 'fetch failed') };
    }
  });

  ipc.handle('actas:borrar', async (_page, text) => {
    if (typeof text !== 'string') return NO_PATH;
    const path = files.esDeLosDatos(text);
    if (path === null) return NOT_ALLOWED;
    try {
      await rm(path, { force: true });
      return { success: true };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'unlink failed') };
    }
  });

  ipc.handle('actas:tamano', (_page, text) => {
    if (typeof text !== 'string') return NO_PATH;
    const path = files.esDeLosDatos(text);
    if (path === null) return NOT_ALLOWED;
    try {
      return { success: true, bytes: statSync(path, { throwIfNoEntry: false })?.size ?? 0 };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'stat failed') };
    }
  });

  ipc.handle('actas:hay-audio', (_page, account) => {
    try {
      const folder = join(shell.app.paths.userData, 'meeting_recordings', cleanAccountId(account));
      const names = existsSync(folder) ? readdirSync(folder) : [];
      const hayAudio = names.some((name) => statSync(join(folder, name)).size > 0);
      return { success: true, hayAudio };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'stat failed') };
    }
  });

  ipc.handle('actas:guardar-el-acta', async (_page, base64, fileName) => {
    if (typeof base64 !== 'string' || typeof fileName !== 'string') {
      return { success: false, error: 'BAD_ARGS' };
    }
    if (base64.length > MAX_MINUTES_BASE64_LENGTH) return { success: false, error: 'TOO_BIG' };
    const parent = mainWindow();
    if (!parent) return { success: false, error: 'No main window' };
    try {
      const defaultName = lastPathPart(fileName);
      const copy = files.joinSafeName(files.carpetaDeLaCuenta('actas_descargas'), defaultName);
      if (copy === null) return { success: false, error: 'Nombre de fichero no válido' };
      try {
        await writeFile(copy, base64, 'base64');
        const savedPath = await dialogs.save(parent, { defaultName, filters: [] });
        if (!savedPath) return { success: false, canceled: true };
        await copyFile(copy, savedPath);
        return { success: true, savedPath };
      } finally {
        await rm(copy, { force: true });
      }
    } catch (error) {
      console.error('[Actas] No se pudo guardar el acta:', error);
      return { success: false, error: String(error) };
    }
  });
}

/** At once, so that chunks lie in the file in the order in which they came. */
function appendWhole(path: string, chunk: Uint8Array): void {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  try {
    appendFileSync(path, chunk);
  } catch (error) {
    // A full disk may have taken half of it, and the page sends the whole chunk again.
    if (statSync(path, { throwIfNoEntry: false })) truncateSync(path, size);
    throw error;
  }
}

function refuseRange(path: unknown, offset: unknown, length: unknown) {
  if (typeof path !== 'string') return NO_PATH;
  if (typeof offset !== 'number' || typeof length !== 'number') {
    return { success: false, error: 'rango requerido' } as const;
  }
  if (!Number.isFinite(offset) || !Number.isFinite(length) || offset < 0 || length <= 0) {
    return { success: false, error: 'rango inválido' } as const;
  }
  return null;
}

/** A line break in a token could add headers of its own. */
function isToken(token: unknown): boolean {
  return typeof token === 'string' && token !== '' && !/[\r\n\0]/.test(token);
}

interface Range {
  start: number;
  length: number;
}

function streamRange(path: string, { start, length }: Range) {
  return createReadStream(path, { start, end: start + length - 1 });
}

/** What is written to the line at once is there two more times until it has left. */
function inSlices(bytes: Buffer): Readable {
  const count = Math.ceil(bytes.length / SLICE_BYTES);
  const slices = Array.from({ length: count }, (_, index) =>
    bytes.subarray(index * SLICE_BYTES, (index + 1) * SLICE_BYTES),
  );
  return Readable.from(slices, { highWaterMark: 1 });
}

async function fill(memory: Buffer, path: string, { start, length }: Range): Promise<Buffer> {
  const file = await open(path);
  try {
    let filled = 0;
    while (filled < length) {
      const { bytesRead } = await file.read(memory, filled, length - filled, start + filled);
      if (bytesRead === 0) throw new Error('The recording became shorter');
      filled += bytesRead;
    }
    return memory.subarray(0, length);
  } finally {
    await file.close();
  }
}

/** The whole bytes of a range that a file of this size holds. */
function wholeRange(offset: number, length: number, total: number): Range {
  const start = Math.floor(offset);
  return { start, length: Math.max(0, Math.min(Math.floor(length), total - start)) };
}

async function readRange(path: string, offset: number, length: number) {
  const file = await open(path);
  try {
    const total = (await file.stat()).size;
    const range = wholeRange(offset, length, total);
    const bytes = Buffer.alloc(range.length);
    const { bytesRead } = await file.read(bytes, 0, range.length, range.start);
    return { bytes: bytes.subarray(0, bytesRead), total };
  } finally {
    await file.close();
  }
}

function jsonOrNull(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
