import type { MeetingRecording } from '../../../store';

/** A job that was opened this long ago takes no more audio. */
export const UPLOAD_WINDOW_MS = 24 * 60 * 60 * 1000;

/** In any alphabet short enough for a file. */
const MAX_NAME_LENGTH = 60;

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

/** All of its audio went up, but whether it arrived was never told. */
export function isUnconfirmedUpload(recording: MeetingRecording): boolean {
  const { estado, trabajoId, motivoDelFallo, subidoHasta = 0, bytes } = recording;
  const lostTheLine = estado === 'fallida' && motivoDelFallo === 'SIN_RED';
  return lostTheLine && trabajoId !== undefined && bytes > 0 && subidoHasta >= bytes;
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

/** What the service calls it, and the person's other devices with it. */
export function jobFileName({ nombre, ruta }: Pick<MeetingRecording, 'nombre' | 'ruta'>): string {
  const [extension = ''] = /\.\w+$/.exec(ruta) ?? [];
  const letters = [...nombre.replace(/[/\\\p{Cc}]+/gu, '-')];
  return `${letters.slice(0, MAX_NAME_LENGTH).join('') || 'reunion'}${extension}`;
}
