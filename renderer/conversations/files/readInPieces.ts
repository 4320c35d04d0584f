import { readChunkWithTimeout } from './stalls';

const PIECE_TIMEOUT_MS = 60_000;

/** The content of a file that the service sends. It may take as long as its pieces keep coming. */
export async function readInPieces(
  answer: Response,
  onPiece: (loadedBytes: number) => Promise<void> | void = () => {},
): Promise<Blob> {
  const type = answer.headers.get('content-type') || 'application/octet-stream';
  if (!answer.body) return new Blob([], { type });
  const reader = answer.body.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let loaded = 0;
  for (;;) {
    const { done, value } = await readChunkWithTimeout(reader, PIECE_TIMEOUT_MS);
    if (done) return new Blob(pieces, { type });
    pieces.push(value);
    loaded += value.length;
    await onPiece(loaded);
  }
}
