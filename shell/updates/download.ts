import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import type { DownloadProgress } from '../../bridge';
import { UpdateFailure } from './updateFailure';

/** As much of the platform's own as an update needs. */
export type Fetch = (
  address: string,
) => Promise<
  Pick<Response, 'ok' | 'status' | 'text'> & { readonly body: AsyncIterable<Uint8Array> | null }
>;

export interface Download {
  fetch: Fetch;
  address: string;
  /** Must not exist yet. */
  file: string;
  size: number;
  sha256: string;
  onProgress(progress: DownloadProgress): void;
}

/** Each step is shown in every window, and a second has room for no more. */
const PROGRESS_INTERVAL_MS = 250;

/** Fails unless the whole file has arrived, and it is the expected one. */
export async function download(wanted: Download): Promise<void> {
  const { size, onProgress } = wanted;
  const answer = await request(wanted.fetch, wanted.address);
  const hash = createHash('sha256');
  const begunAtMs = performance.now();
  let toldAtMs = begunAtMs;
  let transferred = 0;

  const output = await open(wanted.file, 'wx');
  try {
    for await (const chunk of answer.body ?? []) {
      transferred += chunk.length;
      if (transferred > size) break;
      hash.update(chunk);
      await output.write(chunk);
      const nowMs = performance.now();
      if (nowMs - toldAtMs < PROGRESS_INTERVAL_MS && transferred < size) continue;
      toldAtMs = nowMs;
      onProgress({
        percent: (transferred / size) * 100,
        bytesPerSecond: Math.round(transferred / ((nowMs - begunAtMs) / 1000)),
        total: size,
        transferred,
      });
    }
  } catch (cause) {
    // A connection that breaks is a TypeError here; a full disk is not.
    if (cause instanceof TypeError)
      throw new UpdateFailure('offline', 'The download was cut off', { cause });
    throw cause;
  } finally {
    await output.close();
  }
  if (transferred !== size || hash.digest('hex') !== wanted.sha256) {
    throw new UpdateFailure('damaged', 'The downloaded update is damaged');
  }
}

export async function request(fetch: Fetch, address: string): ReturnType<Fetch> {
  const answer = await fetch(address).catch((cause) => {
    throw new UpdateFailure('offline', "The update service can't be reached", { cause });
  });
  if (!answer.ok) throw new UpdateFailure('offline', `The update service answers ${answer.status}`);
  return answer;
}
