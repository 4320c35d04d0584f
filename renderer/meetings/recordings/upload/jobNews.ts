import { logger } from '../../../core/log';
import { GrabacionesDatabase, type MeetingRecording } from '../../../store';
import { type ActasJob, hasLostMinutes, type JobState } from '../jobs';

export const WITHOUT_RESULT: readonly JobState[] = ['failed', 'expired', 'cancelled'];

/** The minutes of a recording can be read. Answers whether it changed. */
export async function markReadyRecording(job: ActasJob): Promise<boolean> {
  const { id, estado, fallo, conActa, pasoDelActa } = job;
  if (estado !== 'done' || fallo || (conActa && pasoDelActa !== 'ready')) return false;
  return changeRecordingOf(id, async (recording) => {
    // It counts as failed when only the answer to the end of its upload got lost.
    if (recording.estado !== 'encargada' && recording.estado !== 'fallida') return false;
    await GrabacionesDatabase.cambiarDeEstado(recording.id, 'lista');
    return true;
  });
}

/** The service refused a recording, but still has it. Answers whether it changed. */
export async function markRejectedRecording(job: ActasJob): Promise<boolean> {
  if (job.estado !== 'rejected') return false;
  return changeRecordingOf(job.id, async ({ id, estado, motivoDelFallo }) => {
    const reason = job.rechazo?.motivo;
    if (estado === 'fallida' && motivoDelFallo === reason) return false;
    await GrabacionesDatabase.cambiarDeEstado(id, 'fallida', reason);
    logger.general.log('[Actas] El servidor ha rechazado una grabación:', reason);
    return true;
  });
}

/** Nothing will come of its job: a recording can be ordered again. Answers whether it changed. */
export async function markFailedRecording(job: ActasJob): Promise<boolean> {
  const { estado, fallo, conActa } = job;
  const isBroken = fallo || (conActa && hasLostMinutes(job));
  if (!isBroken && !WITHOUT_RESULT.includes(estado)) return false;
  return changeRecordingOf(job.id, async (recording) => {
    // The service doesn't keep minutes for ever.
    if (recording.estado === 'lista') return false;
    const reason = estado === 'expired' ? 'UPLOAD_EXPIRED' : 'REFUSED';
    await GrabacionesDatabase.olvidarElTrabajo(recording.id, reason);
    logger.general.log('[Actas] El trabajo de una grabación no saldrá adelante:', estado);
    return true;
  });
}

async function changeRecordingOf(
  jobId: number,
  change: (recording: MeetingRecording) => Promise<boolean>,
): Promise<boolean> {
  try {
    const recording = await GrabacionesDatabase.laDelTrabajo(jobId);
    return recording !== undefined && (await change(recording));
  } catch (error) {
    logger.general.warn('[Actas] No se pudo apuntar lo que ha sido de una grabación:', error);
    return false;
  }
}
