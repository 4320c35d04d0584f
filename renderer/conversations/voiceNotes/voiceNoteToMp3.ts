import type { Sound } from './encodeMp3';

/**
 * In hertz: room for all that a voice has, in less time than at the recorder's own rate. MP3 knows
 * only some rates, and a sound card may have another one.
 */
const SAMPLE_RATE = 32_000;

/** Rejects when the recording can't be decoded. */
export async function voiceNoteToMp3(recording: Blob): Promise<Blob> {
  const graph = new OfflineAudioContext(1, 1, SAMPLE_RATE);
  const audio = await graph.decodeAudioData(await recording.arrayBuffer());
  const channels = Array.from({ length: audio.numberOfChannels }, (_empty, channel) =>
    audio.getChannelData(channel),
  );
  return new Blob(await encodeApart({ channels, sampleRate: SAMPLE_RATE }), { type: 'audio/mpeg' });
}

/** A long note takes seconds, in which the window would answer nobody. */
async function encodeApart(sound: Sound): Promise<BlobPart[]> {
  const worker = new Worker(new URL('./mp3Worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || 'The encoder did not start'));
      worker.postMessage(
        sound,
        sound.channels.map(({ buffer }) => buffer),
      );
    });
  } finally {
    worker.terminate();
  }
}
