import { webmSeconds } from '../calls';
import type { Job } from '../data';

export const MAX_SECONDS = 14_400;

const PROGRESS_PER_STEP = 34;
const WEBM = Buffer.from([0x1a, 0x45, 0xdf, 0xa3]);

/** What becomes of a job next, or null when nothing does by itself. */
export function nextStep(job: Job, readAudio: () => Buffer): Job | null {
  switch (job.state) {
    case 'checking':
      return check(job, readAudio());
    case 'queued':
      return { ...job, state: 'running' };
    case 'running': {
      const progress = Math.min(100, job.progress + PROGRESS_PER_STEP);
      if (progress < 100) return { ...job, progress };
      const minutes_step = job.minutes_language ? 'waiting' : null;
      return { ...job, progress, state: 'done', minutes_step };
    }
    case 'done':
      if (job.minutes_step === 'waiting') return { ...job, minutes_step: 'writing' };
      if (job.minutes_step === 'writing') return { ...job, minutes_step: 'ready' };
      return null;
    default:
      return null;
  }
}

function check(job: Job, audio: Buffer): Job {
  const isWebm = audio.subarray(0, 4).equals(WEBM);
  const isMp4 = audio.toString('latin1', 4, 8) === 'ftyp';
  const seconds = isWebm ? webmSeconds(audio) : null;
  const refuse = (refusal: string): Job => ({ ...job, state: 'rejected', refusal, seconds });
  if (!isWebm && !isMp4) return refuse('UNREADABLE');
  if (seconds === 0) return refuse('NO_SPEECH');
  if (seconds !== null && seconds > MAX_SECONDS) return refuse('TOO_LONG');
  return { ...job, state: 'queued', refusal: null, seconds };
}
