import { withinTime } from '../../core/helpers';

/** Acts once nothing has happened for the time. Begins with the first `rearmar`. */
export function createStallWatchdog(timeMs: number, onStall: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const parar = () => clearTimeout(timer);
  return {
    rearmar() {
      parar();
      timer = setTimeout(onStall, timeMs);
    },
    parar,
  };
}

/** The time is for each chunk: a large file on a slow line may take as long as it needs. */
export async function readChunkWithTimeout(
  reader: ReadableStreamDefaultReader<Uint8Array<ArrayBuffer>>,
  timeMs: number,
) {
  try {
    return await withinTime(reader.read(), timeMs);
  } catch (error) {
    if ((error as Error).name !== 'TimeoutError') throw error;
    void reader.cancel().catch(() => {});
    throw new Error('TIEMPO_DE_ESPERA_AGOTADO');
  }
}
