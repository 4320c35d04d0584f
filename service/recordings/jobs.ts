import type { Data, Job } from '../data';
import type { Events } from '../sockets';
import { nextStep } from './walk';

export const UPLOAD_WINDOW_MS = 24 * 3_600_000;

interface Needs {
  data: Data;
  events: Events;
  stepMs: number;
}

export type RecordingJobs = ReturnType<typeof createRecordingJobs>;

/** Takes every job through its states, and tells its owner of each. */
export function createRecordingJobs({ data: { jobs }, events, stepMs }: Needs) {
  const timers = new Map<number, NodeJS.Timeout>();

  function walk(id: number): void {
    if (timers.has(id)) return;
    const timer = setInterval(() => {
      const job = jobs.find(id);
      const next = job && nextStep(job, () => jobs.audio(id));
      if (next) save(next);
      else stop(id);
    }, stepMs);
    timers.set(id, timer);
  }

  function stop(id: number): void {
    clearInterval(timers.get(id));
    timers.delete(id);
  }

  function save(job: Job): void {
    jobs.save(job);
    events.calls([job.owner_id], 'job_updated', toWire(job));
  }

  // The service may have ended in the middle of them.
  for (const { id } of jobs.unfinished()) walk(id);

  return {
    check(job: Job): void {
      save({ ...job, state: 'checking', refusal: null });
      walk(job.id);
    },
    expire: (job: Job) => save({ ...job, state: 'expired' }),
    close(): void {
      for (const id of [...timers.keys()]) stop(id);
    },
  };
}

export function toWire(job: Job) {
  const { id, name, state, progress, languages, minutes_language, minutes_step, refusal } = job;
  const isHeard = state === 'running' || state === 'done';
  return {
    id,
    name,
    state,
    progress,
    speakers: isHeard ? languages.length : null,
    with_acta: minutes_language !== null,
    acta: minutes_step && { step: minutes_step, position: 0 },
    failed: false,
    refusal: refusal && {
      code: refusal,
      detail: null,
      retry_until: new Date(job.opened_at + UPLOAD_WINDOW_MS).toISOString(),
    },
    check: state === 'checking' ? { position: null, running: true } : null,
  };
}
