import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';

export type ChunkWriter = ReturnType<typeof createChunkWriter>;

/**
 * Appends what is recorded to its file, in order. A chunk that can't be written is tried once more
 * before the next one; `onGivenUp` then hears that the file takes nothing any more.
 */
export function createChunkWriter(ruta: string, onGivenUp: () => void) {
  const waiting: Blob[] = [];
  let queue = Promise.resolve();
  let hasFailed = false;
  let isOver = false;

  async function writeWaiting(): Promise<void> {
    while (waiting[0] && !isOver) {
      if (await append(ruta, waiting[0])) {
        waiting.shift();
        hasFailed = false;
        continue;
      }
      if (hasFailed && !isOver) {
        isOver = true;
        onGivenUp();
      }
      hasFailed = true;
      return;
    }
  }

  return {
    add(chunk: Blob): void {
      if (chunk.size === 0) return;
      waiting.push(chunk);
      queue = queue.then(writeWaiting);
    },

    /** Takes no more. Answers whether the file has everything. */
    async end(): Promise<boolean> {
      await queue;
      // No chunk follows the last one, before which it would be tried again.
      await writeWaiting();
      isOver = true;
      return waiting.length === 0;
    },

    /** Writes nothing any more, at once. */
    cancel(): void {
      isOver = true;
    },
  };
}

async function append(ruta: string, chunk: Blob): Promise<boolean> {
  try {
    const bytes = new Uint8Array(await chunk.arrayBuffer());
    const answer = await desktopApi.actas.anadirTrozo(ruta, bytes);
    if (!answer.success) throw new Error(answer.error);
    return true;
  } catch (error) {
    logger.general.error('[Actas] No se pudo escribir un trozo:', error);
    return false;
  }
}
