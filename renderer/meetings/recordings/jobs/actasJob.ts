import type { ParseKeys } from 'i18next';
import { asRecord, finiteNumber, nonEmptyText } from '../../../core/net';

const STATES = [
  'uploading',
  'checking',
  'rejected',
  'cancelled',
  'queued',
  'running',
  'done',
  'failed',
  'expired',
] as const;
const MINUTES_STEPS = ['waiting', 'writing', 'ready', 'broken', 'not_ordered'] as const;

/** How the bar under a job is divided. */
export const STEPPER_STEPS = [
  'subida',
  'comprobando',
  'transcripcion',
  'cola',
  'redactando',
  'lista',
] as const;

export type JobState = (typeof STATES)[number];
export type MinutesStep = (typeof MINUTES_STEPS)[number];
export type StepperStep = (typeof STEPPER_STEPS)[number];

/** The way of one recording to its minutes, as the service tells it. */
export interface ActasJob {
  id: number;
  nombre?: string;
  estado: JobState;
  /** From 0 to 100. */
  progreso: number;
  cuantosHablan?: number;
  /** The minutes were ordered along with the transcription. */
  conActa: boolean;
  pasoDelActa?: MinutesStep;
  puestoEnLaCola?: number;
  fallo: boolean;
  rechazo?: JobRefusal;
  comprobacion?: JobCheck;
}

/** Why the service doesn't take a recording. */
export interface JobRefusal {
  motivo: string;
  detalle?: string;
  sePuedeReintentarHasta?: string;
}

export interface JobCheck {
  /** 0 for the first. */
  enCola?: number;
  enMarcha: boolean;
}

/** In these nothing happens to a job any more. */
export const YA_NO_CAMBIA: ReadonlySet<JobState> = new Set([
  'done',
  'rejected',
  'cancelled',
  'failed',
  'expired',
]);

/** Minutes that were broken off, or never begun, don't come any more. */
export function hasLostMinutes({ pasoDelActa }: Pick<ActasJob, 'pasoDelActa'>): boolean {
  return pasoDelActa === 'broken' || pasoDelActa === 'not_ordered';
}

export function toActasJob(wire: unknown): ActasJob | undefined {
  const { id, name, state, progress, speakers, with_acta, acta, failed, refusal, check } =
    asRecord(wire);
  if (typeof id !== 'number') return undefined;
  const { step, position } = asRecord(acta);
  return {
    id,
    nombre: nonEmptyText(name),
    estado: STATES.find((one) => one === state) ?? 'queued',
    progreso: Math.min(100, Math.max(0, finiteNumber(progress) ?? 0)),
    cuantosHablan: finiteNumber(speakers),
    conActa: with_acta === true,
    pasoDelActa: MINUTES_STEPS.find((one) => one === step),
    puestoEnLaCola: finiteNumber(position),
    fallo: failed === true,
    rechazo: toJobRefusal(refusal),
    comprobacion: toJobCheck(check),
  };
}

export function toJobRefusal(wire: unknown): JobRefusal | undefined {
  const { code, detail, retry_until } = asRecord(wire);
  const motivo = nonEmptyText(code);
  if (!motivo) return undefined;
  return {
    motivo,
    detalle: nonEmptyText(detail),
    sePuedeReintentarHasta: nonEmptyText(retry_until),
  };
}

export function jobStepperStep(job: ActasJob): StepperStep | null {
  const { estado, conActa, pasoDelActa } = job;
  if (estado === 'uploading') return 'subida';
  if (estado === 'checking') return 'comprobando';
  if (estado === 'queued' || estado === 'running') return 'transcripcion';
  if (estado !== 'done') return null;
  if (!conActa || pasoDelActa === 'ready') return 'lista';
  if (pasoDelActa === 'writing') return 'redactando';
  return hasLostMinutes(job) ? null : 'cola';
}

const MINUTES_TEXTS: Record<MinutesStep, ParseKeys> = {
  waiting: 'actas.jobs.acta.waiting',
  writing: 'actas.jobs.acta.writing',
  ready: 'actas.jobs.acta.ready',
  broken: 'actas.jobs.acta.broken',
  not_ordered: 'actas.jobs.acta.notOrdered',
};

export function jobStateTextKey(job: ActasJob): ParseKeys {
  const { estado, fallo, conActa, pasoDelActa, comprobacion } = job;
  if (fallo || estado === 'failed' || estado === 'cancelled') return 'actas.jobs.states.failed';
  if (estado === 'checking' && comprobacion?.enCola !== undefined) {
    return 'actas.jobs.states.checkingQueued';
  }
  if (estado === 'done' && conActa) return MINUTES_TEXTS[pasoDelActa ?? 'waiting'];
  return `actas.jobs.states.${estado}`;
}

/** Some refusals bring the service's own words, to be shown as they are. */
export function refusalTextKey({
  motivo,
  detalle,
}: JobRefusal): { text: string } | { key: string } {
  const words = detalle?.trim();
  return motivo === 'TOO_LONG' && words ? { text: words } : { key: `actas.list.refusal.${motivo}` };
}

function toJobCheck(wire: unknown): JobCheck | undefined {
  const { position, running } = asRecord(wire);
  const place = finiteNumber(position) ?? -1;
  const enCola = place >= 0 ? Math.floor(place) : undefined;
  const enMarcha = running === true;
  return enCola === undefined && !enMarcha ? undefined : { enCola, enMarcha };
}
