import i18next from 'i18next';
import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { callSocketService } from '../../../core/sockets';
import {
  type ActasOrder,
  GrabacionesDatabase,
  type MeetingRecording,
  watchAccount,
} from '../../../store';
import { isAudioGone } from '../isAudioGone';
import {
  completeJob,
  FalloDelServidor,
  findJob,
  type JobUploadTicket,
  openJob,
  retryJob,
  ticketOf,
} from '../jobs';
import { MeetingRecorder, rememberMaxSeconds, tellOfRecording } from '../recorder';
import { WITHOUT_RESULT } from './jobNews';
import {
  canOrderRecording,
  isResumableRecording,
  isUnconfirmedUpload,
  isUploadExpired,
  jobFileName,
} from './recordingRules';
import { type UploadOutcome, uploadRecordingChunks } from './uploadRecordingChunks';

/** A job in these terms is gone: checking it again would be refused each time. */
const GONE_STATUSES = [404, 410];
const GONE_CODES = ['NOT_UPLOADING', 'UPLOAD_EXPIRED'];
/** A service that takes all pieces and misses them each time gets no further. */
const MAX_GAPS = 3;

type Listener = (recordings: MeetingRecording[]) => void;

/** The audio of a recording isn't on this computer any more, or never was. */
export class AudioGone extends Error {
  override readonly name = 'AudioGone';
}

let grabaciones: MeetingRecording[] = [];
const oyentes = new Set<Listener>();
const subiendo = new Set<number>();
const paradas = new Set<number>();
const encargando = new Set<number>();

/** Orders the minutes of recordings and brings their audio to the service. One for each window. */
export const RecordingUploader = {
  escuchar(listener: Listener): () => void {
    oyentes.add(listener);
    listener(grabaciones);
    return () => oyentes.delete(listener);
  },

  async refrescar(): Promise<void> {
    const isSameAccount = watchAccount();
    const read = await GrabacionesDatabase.todas();
    if (isSameAccount()) show(read.map(asItIs));
  },

  async cargar(): Promise<MeetingRecording[]> {
    await RecordingUploader.refrescar();
    return grabaciones;
  },

  /** A page that ended while it recorded left its row open, and the database stayed open behind it. */
  async cerrarLoQueQuedoAbierto(): Promise<void> {
    for (const recording of await GrabacionesDatabase.todas()) {
      const { estado } = asItIs(recording);
      if (estado === recording.estado) continue;
      await GrabacionesDatabase.cambiarDeEstado(recording.id, estado);
      tellOfRecording(recording.nombre, i18next.t('actas.list.states.guardada'));
    }
  },

  /** Takes up what an earlier run of the application, or of this window, left unfinished. */
  async retomarLoQueQuedo(): Promise<void> {
    callSocketService.off('connect', takeUpAfterBreak);
    await RecordingUploader.cerrarLoQueQuedoAbierto();
    const uploads = [confirmUploads()];
    for (const recording of await GrabacionesDatabase.lasQueEstabanSubiendo()) {
      // Its person had signed out, and is back before it has noticed.
      paradas.delete(recording.id);
      if (subiendo.has(recording.id)) continue;
      if (isUploadExpired(recording)) await giveUpExpired(recording);
      else if (isResumableRecording(recording)) uploads.push(resume(recording));
    }
    await RecordingUploader.refrescar();
    for (const result of await Promise.allSettled(uploads)) {
      if (result.status === 'rejected') {
        logger.general.error('[Actas] Falló una subida retomada:', result.reason);
      }
    }
  },

  /** Throws when no job could be opened: the recording is then as it was. */
  encargar: (id: number, order: ActasOrder) =>
    busyWith(id, async () => {
      const stored = await GrabacionesDatabase.una(id);
      if (!stored) throw new Error('Esa grabación ya no existe');
      const recording = asItIs(stored);
      if (!canOrderRecording(recording)) {
        logger.general.warn('[Actas] Esa grabación no se puede encargar ahora:', id);
        return;
      }
      const isSameAccount = watchAccount();
      const bytes = await measure(recording);
      if (stored.estado !== recording.estado) {
        await GrabacionesDatabase.cambiarDeEstado(id, recording.estado);
      }
      await GrabacionesDatabase.apuntarElEncargo(id, order);
      const job = { ...order, filename: jobFileName(recording), bytes };
      const ticket = await openJob(
        job,
        async (one) => (await GrabacionesDatabase.laDelTrabajo(one)) !== undefined,
      );
      if (!isSameAccount()) return;
      await GrabacionesDatabase.apuntarElTrabajo(id, ticket.id, ticket.abiertoEn);
      rememberMaxSeconds(ticket.maxSeconds);
      // The job is ordered; its audio may take long.
      return () => upload(id, ticket);
    }),

  volverAComprobarlo: (id: number) =>
    busyWith(id, async () => {
      const isSameAccount = watchAccount();
      const recording = await GrabacionesDatabase.una(id);
      const { trabajoId } = recording ?? {};
      if (!recording || trabajoId === undefined) {
        logger.general.warn('[Actas] Esa grabación no tiene trabajo que comprobar:', id);
        return;
      }
      try {
        const missingFrom = await handOver(trabajoId, () => retryJob(trabajoId));
        if (!isSameAccount()) return;
        if (missingFrom !== undefined) {
          await GrabacionesDatabase.corregirLaSubida(id, missingFrom);
          await GrabacionesDatabase.cambiarDeEstado(id, 'subiendo');
          return () => upload(id, ticketOf(trabajoId));
        }
        await noteHandedOver(recording);
      } catch (error) {
        logger.general.warn('[Actas] No se pudo volver a comprobar la grabación:', error);
        if (isSameAccount()) await noteFailure(recording, error, isGone(error));
      }
      await RecordingUploader.cargar();
    }),

  async seguir(id: number): Promise<void> {
    const recording = await GrabacionesDatabase.una(id);
    if (!recording || subiendo.has(id)) return;
    if (isUploadExpired(recording)) {
      await giveUpExpired(recording);
      await RecordingUploader.refrescar();
    } else if (isResumableRecording(recording)) await resume(recording);
  },

  pararLaSubida: (id: number) => void paradas.add(id),
  estaSubiendo: (id: number) => subiendo.has(id),
  /** The service may take its time to answer an order, or a wish for another check. */
  estaEncargando: (id: number) => encargando.has(id),

  /** The next person has recordings of their own. */
  olvidarTodo(): void {
    callSocketService.off('connect', takeUpAfterBreak);
    for (const id of subiendo) paradas.add(id);
    show([]);
  },
};

function show(recordings: MeetingRecording[]): void {
  grabaciones = recordings;
  for (const listener of oyentes) listener(recordings);
}

/** One order or check of a recording at a time. What `work` answers runs once others may begin. */
async function busyWith(
  id: number,
  work: () => Promise<(() => Promise<void>) | undefined>,
): Promise<void> {
  if (encargando.has(id) || subiendo.has(id)) {
    logger.general.warn('[Actas] Ya se está con esa grabación:', id);
    return;
  }
  encargando.add(id);
  show([...grabaciones]);
  let rest: Promise<void> | undefined;
  try {
    rest = (await work())?.();
  } finally {
    encargando.delete(id);
    show([...grabaciones]);
  }
  await rest;
}

/** A recording that a crash cut off has no size written down, only its file. */
async function measure({ id, ruta, duracion }: MeetingRecording): Promise<number> {
  const answer = await desktopApi.actas.tamano(ruta);
  const bytes = answer.success ? (answer.bytes ?? 0) : 0;
  if (bytes === 0) throw new AudioGone('El audio de esta grabación ya no está en el dispositivo');
  await GrabacionesDatabase.apuntarLoGrabado(id, duracion, bytes);
  return bytes;
}

async function upload(id: number, ticket: JobUploadTicket): Promise<void> {
  if (subiendo.has(id)) return;
  subiendo.add(id);
  paradas.delete(id);
  const isSameAccount = watchAccount();
  try {
    // The first answer may take a minute, and until then the upload must not look stopped.
    await RecordingUploader.refrescar();
    const recording = await GrabacionesDatabase.una(id);
    if (recording) await send(recording, ticket, isSameAccount);
  } finally {
    subiendo.delete(id);
    await RecordingUploader.refrescar();
  }
}

async function send(
  recording: MeetingRecording,
  ticket: JobUploadTicket,
  isSameAccount: () => boolean,
): Promise<void> {
  const { id, ruta, bytes, subidoHasta = 0 } = recording;
  let start: number | undefined = subidoHasta;
  try {
    for (let gaps = 0; start !== undefined && gaps <= MAX_GAPS; gaps += 1) {
      const outcome = await uploadRecordingChunks({
        ticket,
        ruta,
        bytes,
        desde: start,
        hayQueSeguir: () => !paradas.has(id) && isSameAccount(),
        async onProgress({ offset }) {
          if (!isSameAccount()) return;
          await GrabacionesDatabase.avanzarLaSubida(id, offset);
          await RecordingUploader.refrescar();
        },
      });
      if (!isSameAccount()) return;
      if (!outcome.terminada) return await noteStop(recording, ticket.id, outcome);
      start = await handOver(ticket.id, () => completeJob(ticket.id, ticket.complete));
      if (!isSameAccount()) return;
    }
    if (start === undefined) await noteHandedOver(recording);
    else {
      const stop = { terminada: false, seguirDesde: start, porque: 'SIN_AVANZAR' } as const;
      await noteStop(recording, ticket.id, stop);
    }
  } catch (error) {
    logger.general.error('[Actas] Falló la subida de una grabación:', error);
    if (isSameAccount()) await noteFailure(recording, error);
  }
}

/** Answers where audio is missing; nothing once all of it has arrived. */
async function handOver(jobId: number, ask: () => Promise<void>): Promise<number | undefined> {
  try {
    await ask();
  } catch (error) {
    const isClosed = error instanceof FalloDelServidor && error.codigo === 'NOT_UPLOADING';
    if (!isClosed) throw error;
    if (error.offset !== undefined) return error.offset;
    if (!(await hasArrived(jobId))) throw error;
  }
  return undefined;
}

/** A job that takes no more audio may have it all: only the answer that said so got lost. */
async function hasArrived(jobId: number): Promise<boolean> {
  const job = await findJob(jobId);
  return job !== undefined && !WITHOUT_RESULT.includes(job.estado);
}

async function noteStop(
  recording: MeetingRecording,
  jobId: number,
  stop: Exclude<UploadOutcome, { terminada: true }>,
): Promise<void> {
  const { id } = recording;
  if ('seguirDesde' in stop) {
    await GrabacionesDatabase.corregirLaSubida(id, stop.seguirDesde);
    callSocketService.on('connect', takeUpAfterBreak);
  } else if (stop.porque === 'NOT_UPLOADING' && (await hasArrived(jobId))) {
    await noteHandedOver(recording);
  } else await GrabacionesDatabase.olvidarElTrabajo(id, stop.porque);
}

async function resume(recording: MeetingRecording): Promise<void> {
  const { id, trabajoId, subidoHasta = 0, bytes } = recording;
  if (trabajoId === undefined) return;
  if (subidoHasta < bytes && (await isAudioGone(recording))) {
    // The list says why.
    await GrabacionesDatabase.olvidarElTrabajo(id);
    await RecordingUploader.refrescar();
    return;
  }
  await upload(id, ticketOf(trabajoId));
}

function takeUpAfterBreak(): void {
  RecordingUploader.retomarLoQueQuedo().catch((error) => {
    logger.general.error('[Actas] No se pudo retomar lo que quedó:', error);
  });
}

async function confirmUploads(): Promise<void> {
  const unconfirmed = (await GrabacionesDatabase.todas()).filter(isUnconfirmedUpload);
  await Promise.all(unconfirmed.map(({ id }) => RecordingUploader.volverAComprobarlo(id)));
}

async function giveUpExpired({ id, trabajoId }: MeetingRecording): Promise<void> {
  await GrabacionesDatabase.olvidarElTrabajo(id, 'UPLOAD_EXPIRED');
  logger.general.log('[Actas] Caducó la subida del trabajo:', trabajoId);
}

async function noteHandedOver(before: MeetingRecording): Promise<void> {
  if (await hasNews(before)) return;
  await GrabacionesDatabase.cambiarDeEstado(before.id, 'encargada');
}

async function noteFailure(
  before: MeetingRecording,
  error: unknown,
  forgetsJob = false,
): Promise<void> {
  const { id } = before;
  const reason = error instanceof FalloDelServidor ? error.codigo : 'SIN_RED';
  if (reason === 'SIN_RED') callSocketService.on('connect', takeUpAfterBreak);
  if (await hasNews(before)) return;
  try {
    if (forgetsJob) await GrabacionesDatabase.olvidarElTrabajo(id, reason);
    else await GrabacionesDatabase.cambiarDeEstado(id, 'fallida', reason);
  } catch (failure) {
    logger.general.warn('[Actas] No se pudo apuntar el fallo:', failure);
  }
}

/** Whether the service has told of its job while it was being asked: that is newer than the answer. */
async function hasNews({ id, estado, motivoDelFallo }: MeetingRecording): Promise<boolean> {
  const now = await GrabacionesDatabase.una(id);
  return now?.estado !== estado || now.motivoDelFallo !== motivoDelFallo;
}

function isGone(error: unknown): boolean {
  if (!(error instanceof FalloDelServidor)) return false;
  return GONE_STATUSES.includes(error.estado) || GONE_CODES.includes(error.codigo);
}

/** Only one is being recorded, whatever the row of another says: a full disk takes no note of an end. */
function asItIs(recording: MeetingRecording): MeetingRecording {
  const { id, estado } = recording;
  const isOpen = estado === 'grabando' || estado === 'pausada';
  return isOpen && !MeetingRecorder.esLaQueSeGraba(id)
    ? { ...recording, estado: 'guardada' }
    : recording;
}
