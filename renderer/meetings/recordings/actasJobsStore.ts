import { logger } from '../../core/log';
import { callSocketService } from '../../core/sockets';
import { type MeetingRecording, watchAccount } from '../../store';
import { HiddenActas } from './hiddenActas';
import { type ActasJob, hasLostMinutes, listJobs, toActasJob, YA_NO_CAMBIA } from './jobs';
import {
  markFailedRecording,
  markReadyRecording,
  markRejectedRecording,
  RecordingUploader,
} from './upload';

const POLL_MS = 10_000;

type Listener = (jobs: ActasJob[]) => void;

const porId = new Map<number, ActasJob>();
const oyentes = new Set<Listener>();
let escuchando = false;
let elTurnoDeLaUltimaPeticion = 0;
let elCursor: string | undefined;
/** Then the first page says no longer where to go on. */
let hasReadFurther = false;
/** The newest job of a recording here that the list was read again for. */
let newestSought = 0;
let stopHearingRecordings = () => {};
let comoFueLaLectura: 'pendiente' | 'hecha' | 'fallida' = 'pendiente';
let elReloj: ReturnType<typeof setInterval> | undefined;

/** The person's transcription jobs. It follows them only while somebody looks. */
export const ActasJobsStore = {
  escuchar(listener: Listener): () => void {
    oyentes.add(listener);
    listener(ActasJobsStore.lista());
    return () => oyentes.delete(listener);
  },

  /** Newest first. */
  lista: () => HiddenActas.sinLasEscondidas([...porId.values()].sort((a, b) => b.id - a.id)),

  hayMas: () => elCursor !== undefined,

  /** An empty list means that there are none only once it was read. */
  comoFueLaLectura: () => comoFueLaLectura,

  async traerMas(): Promise<void> {
    if (!elCursor) return;
    const isSameAccount = watchAccount();
    try {
      const { trabajos, siguiente } = await listJobs(elCursor);
      if (!isSameAccount()) return;
      hasReadFurther = true;
      elCursor = siguiente;
      take(trabajos);
      await markRecordings(trabajos);
    } catch (error) {
      logger.general.warn('[Actas] No se pudo traer más trabajos:', error);
    }
  },

  esconder(id: number): void {
    HiddenActas.esconder(id);
    tell();
  },

  /** Also one that was taken off the list, or lies far behind. */
  async ensenar(id: number): Promise<void> {
    HiddenActas.volverAEnsenar(id);
    tell();
    await readOnWhile(() => !porId.has(id));
  },

  hayAlgoEnMarcha: () => [...porId.values()].some(mayChange),

  empezarAEscuchar(): void {
    HiddenActas.cargar();
    if (!escuchando) {
      escuchando = true;
      callSocketService.on('job_updated', takeUpdate);
      callSocketService.on('connect', resyncAfterConnect);
      document.addEventListener('visibilitychange', resyncWhenVisible);
      stopHearingRecordings = RecordingUploader.escuchar(readNewJobs);
    }
    void ActasJobsStore.resincronizar('opening the section');
  },

  dejarDeEscuchar(): void {
    if (!escuchando) return;
    escuchando = false;
    callSocketService.off('job_updated', takeUpdate);
    callSocketService.off('connect', resyncAfterConnect);
    document.removeEventListener('visibilitychange', resyncWhenVisible);
    stopHearingRecordings();
    followClock();
  },

  async resincronizar(reason = 'on request'): Promise<void> {
    elTurnoDeLaUltimaPeticion += 1;
    const turn = elTurnoDeLaUltimaPeticion;
    const isSameAccount = watchAccount();
    logger.general.log(`[Actas] Resincronizando trabajos ${reason}`);
    try {
      const { trabajos, siguiente } = await listJobs();
      if (turn !== elTurnoDeLaUltimaPeticion || !isSameAccount()) return;
      if (!hasReadFurther) elCursor = siguiente;
      comoFueLaLectura = 'hecha';
      take(trabajos);
      await markRecordings(trabajos);
      const recordings = await RecordingUploader.cargar();
      if (isSameAccount()) await readOnWhile(() => recordings.some(waitsForOlderJob));
    } catch (error) {
      logger.general.warn('[Actas] No se pudieron resincronizar los trabajos:', error);
      const isLate = turn !== elTurnoDeLaUltimaPeticion || !isSameAccount();
      if (isLate || comoFueLaLectura === 'hecha') return;
      comoFueLaLectura = 'fallida';
      tell();
    }
  },

  /** The next person has jobs of their own. */
  olvidarTodo(): void {
    ActasJobsStore.dejarDeEscuchar();
    porId.clear();
    elCursor = undefined;
    hasReadFurther = false;
    newestSought = 0;
    comoFueLaLectura = 'pendiente';
    elTurnoDeLaUltimaPeticion = 0;
    tell();
  },
};

async function readOnWhile(isMissing: () => boolean): Promise<void> {
  while (elCursor && isMissing()) {
    const before = elCursor;
    await ActasJobsStore.traerMas();
    if (elCursor === before) return;
  }
}

/** Nobody would tell it what has become of its minutes. */
function waitsForOlderJob({ estado, trabajoId }: MeetingRecording): boolean {
  return estado === 'encargada' && trabajoId !== undefined && !porId.has(trabajoId);
}

/** The service tells of a new job only once all of its audio has arrived. */
function readNewJobs(recordings: MeetingRecording[]): void {
  const newest = Math.max(0, ...recordings.map(({ trabajoId = 0 }) => trabajoId));
  const isKnown = newest <= Math.max(newestSought, ...porId.keys());
  if (comoFueLaLectura !== 'hecha' || isKnown) return;
  newestSought = newest;
  void ActasJobsStore.resincronizar('a job was opened');
}

function take(jobs: ActasJob[]): void {
  for (const job of jobs) porId.set(job.id, job);
  tell();
}

function tell(): void {
  followClock();
  const jobs = ActasJobsStore.lista();
  for (const listener of oyentes) listener(jobs);
}

/** The socket tells of changes, but may be away just then. */
function followClock(): void {
  const isNeeded = escuchando && ActasJobsStore.hayAlgoEnMarcha();
  if (isNeeded) {
    elReloj ??= setInterval(() => {
      void ActasJobsStore.resincronizar('polling while something is in flight');
    }, POLL_MS);
  } else {
    clearInterval(elReloj);
    elReloj = undefined;
  }
}

function mayChange(job: ActasJob): boolean {
  const { estado, fallo, conActa, pasoDelActa } = job;
  if (fallo || hasLostMinutes(job)) return false;
  if (!YA_NO_CAMBIA.has(estado)) return true;
  return conActa && pasoDelActa !== undefined && pasoDelActa !== 'ready';
}

function takeUpdate(payload: unknown): void {
  const job = toActasJob(payload);
  if (!job) {
    logger.general.warn('[Actas] job_updated con un payload que no se entiende');
    return;
  }
  take([job]);
  void markRecordings([job]);
}

/** The recordings on this computer learn what became of them. */
async function markRecordings(jobs: ActasJob[]): Promise<void> {
  let hasChanged = false;
  for (const job of jobs) {
    for (const mark of [markRejectedRecording, markFailedRecording, markReadyRecording]) {
      if (await mark(job)) hasChanged = true;
    }
  }
  if (hasChanged) await RecordingUploader.cargar();
}

function resyncAfterConnect(): void {
  void ActasJobsStore.resincronizar('socket reconnected');
}

function resyncWhenVisible(): void {
  if (document.visibilityState !== 'visible') return;
  void ActasJobsStore.resincronizar('window came back');
}
