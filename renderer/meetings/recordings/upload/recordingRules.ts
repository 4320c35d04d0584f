import type { MeetingRecording } from '../recordingsDatabase';

/** A job that was opened this long ago takes no more audio. */
export const UPLOAD_WINDOW_MS = 24 * 60 * 60 * 1000;

/** The service heard the audio, and will say the same again. */
const FINAL_REASONS = ['NO_SPEECH', 'TOO_LONG', 'UNREADABLE'];

export function isUploadExpired({ trabajoAbiertoEn }: MeetingRecording): boolean {
  return trabajoAbiertoEn !== undefined && Date.now() - trabajoAbiertoEn >= UPLOAD_WINDOW_MS;
}

export function isResumableRecording(recording: MeetingRecording): boolean {
  const { estado, trabajoId, subidoHasta } = recording;
  const isOpen = estado === 'subiendo' && trabajoId !== undefined && subidoHasta !== undefined;
  return isOpen && !isUploadExpired(recording);
}

export function canResumeUpload(recording: MeetingRecording, isUploading: boolean): boolean {
  return isResumableRecording(recording) && !isUploading;
}

export function canOrderRecording({ estado }: MeetingRecording): boolean {
  return estado === 'guardada' || estado === 'fallida';
}

export function canDeleteRecording({ estado }: MeetingRecording, isUploading: boolean): boolean {
  return estado !== 'grabando' && estado !== 'pausada' && !isUploading;
}

export function isRetryableFailure({ motivoDelFallo = '' }: MeetingRecording): boolean {
  return !FINAL_REASONS.includes(motivoDelFallo);
}

/** From 0 to 1. */
export function uploadFraction({ bytes, subidoHasta = 0 }: MeetingRecording): number {
  return bytes > 0 ? Math.min(bytes, Math.max(0, subidoHasta)) / bytes : 0;
}

/** What the service calls it: the file without its folders, on any system. */
export function jobFileName({ ruta }: MeetingRecording): string {
  return ruta.split(/[/\\]/).at(-1) || 'reunion.m4a';
}
