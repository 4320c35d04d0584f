import { isLanguage } from '../configuration';
import type { Data, Job } from '../data';
import { type Answer, bytes, ok, type Router, refuse, type SignedInCall, textOf } from '../http';
import { type RecordingJobs, toWire, UPLOAD_WINDOW_MS } from './jobs';
import { FORMATS } from './minutes';
import { MAX_SECONDS } from './walk';

/** Short enough to arrive within a minute on a bad line. */
const CHUNK_BYTES = 1024 * 1024;
const MAX_BYTES = 1024 * 1024 * 1024;
const MAX_LANGUAGES = 5;
const MAX_PAGE_LENGTH = 100;

interface Needs {
  data: Data;
  recordingJobs: RecordingJobs;
}

/** Recordings come in pieces, and go on after a break from where the service stands. */
export function addRecordingRequests(router: Router, { data, recordingJobs }: Needs): void {
  const { jobs } = data;

  router.signedIn('POST', '/api/jobs', async ({ user, readJson }) => {
    const body = await readJson();
    const languages = [body.sources].flat().map(textOf);
    const name = textOf(body.filename);
    const size = Number(body.bytes);
    if (body.kind !== 'audio' || !name || !Number.isSafeInteger(size) || size <= 0) {
      return refuse(400, 'MISSING_REQUIRED_FIELD');
    }
    if (size > MAX_BYTES) return refuse(413, 'TOO_LONG');
    const wanted = languages.length > 1 ? textOf(body.acta_language) : (languages[0] ?? '');
    const isKnown = [...languages, ...(body.with_acta ? [wanted] : [])].every(isLanguage);
    if (!isKnown || languages.length > MAX_LANGUAGES) return refuse(400, 'INVALID_LANGUAGE');

    const minutesLanguage = body.with_acta ? wanted : null;
    const job = { owner_id: user.id, name, bytes: size, languages };
    const id = jobs.add({ ...job, minutes_language: minutesLanguage });
    const upload = {
      url: `/api/jobs/${id}/upload`,
      complete: `/api/jobs/${id}/complete`,
      method: 'PATCH',
      offset: 0,
      chunk_bytes: CHUNK_BYTES,
      max_bytes: MAX_BYTES,
      max_seconds: MAX_SECONDS,
    };
    return ok({ id, upload });
  });

  router.signedIn('GET', '/api/jobs', ({ user, query }) => {
    const limit = Math.min(MAX_PAGE_LENGTH, Math.max(1, Number(query.get('limit')) || 20));
    const before = Number(query.get('before')) || Number.MAX_SAFE_INTEGER;
    const found = jobs.page(user.id, before, limit + 1);
    const page = found.slice(0, limit);
    const next = found.length > limit ? String(page.at(-1)?.id) : null;
    return ok({ jobs: page.map(toWire), next });
  });

  for (const method of ['PATCH', 'PUT'] as const) {
    router.signedIn(method, '/api/jobs/:id/upload', async (call) => {
      const content = await call.readBytes();
      return withJob(call, (job) => {
        const refusal = refuseUpload(job);
        if (refusal) return refusal;
        const { received } = job;
        const isNext = content.length > 0 && call.headers['x-offset'] === String(received);
        if (!isNext || content.length > job.bytes - received) {
          return refuse(409, 'OFFSET_MISMATCH', { offset: received });
        }
        jobs.append(job, content);
        return ok({ offset: received + content.length });
      });
    });
  }

  router.signedIn('POST', '/api/jobs/:id/complete', (call) => withJob(call, beginCheck));
  router.signedIn('POST', '/api/jobs/:id/retry', (call) => withJob(call, beginCheck));

  router.signedIn('GET', '/api/jobs/:id/result', (call) =>
    withJob(call, (job) => {
      const format = call.query.get('format') ?? '';
      if (!Object.hasOwn(FORMATS, format)) return refuse(400, 'UNKNOWN_FORMAT');
      if (job.minutes_step !== 'ready') return refuse(409, 'NOT_READY');
      const minutes = FORMATS[format]?.(job);
      return minutes?.content ? bytes(minutes.content, minutes.type) : refuse(404, 'NOT_FOUND');
    }),
  );

  /** Others' jobs are as unknown as those that never were. */
  function withJob({ params, user }: SignedInCall, answer: (job: Job) => Answer): Answer {
    const job = jobs.find(params.id ?? '');
    return job?.owner_id === user.id ? answer(job) : refuse(404, 'NOT_FOUND');
  }

  function refuseUpload(job: Job): Answer | null {
    if (job.state === 'uploading' && job.opened_at + UPLOAD_WINDOW_MS <= Date.now()) {
      recordingJobs.expire(job);
      return refuse(410, 'UPLOAD_EXPIRED');
    }
    if (job.state === 'expired') return refuse(410, 'UPLOAD_EXPIRED');
    return job.state === 'uploading' ? null : refuse(409, 'NOT_UPLOADING');
  }

  function beginCheck(job: Job): Answer {
    if (job.received < job.bytes) {
      return refuseUpload(job) ?? refuse(409, 'NOT_UPLOADING', { offset: job.received });
    }
    // Asked again because the first answer got lost, it is well on its way.
    if (job.state === 'uploading' || job.state === 'rejected') recordingJobs.check(job);
    return ok();
  }
}
