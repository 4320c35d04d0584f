import { AUDIO_CONFIG } from '../constants';

export interface Microphone {
  stream: MediaStream;
  /** From 0 to 100, of the frequencies up to this one. */
  level(upToHz?: number): number;
  close(): void;
}

/** A microphone with a gauge: the system's own choice, unless `audio` names another. */
export async function openMicrophone(
  audio: MediaTrackConstraints = AUDIO_CONFIG,
): Promise<Microphone> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio });
  const stopTracks = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  try {
    const graph = new AudioContext();
    // A window that nobody has clicked in yet lets it sleep, and its gauge would stay at nothing.
    if (graph.state === 'suspended') void graph.resume().catch(() => {});
    const analyser = graph.createAnalyser();
    analyser.fftSize = 256;
    graph.createMediaStreamSource(stream).connect(analyser);
    const loudness = new Uint8Array(analyser.frequencyBinCount);
    return {
      stream,
      level(upToHz = Number.POSITIVE_INFINITY) {
        analyser.getByteFrequencyData(loudness);
        const bandHz = graph.sampleRate / 2 / loudness.length;
        const heard = loudness.subarray(0, Math.max(1, Math.ceil(upToHz / bandHz)));
        const mean = heard.reduce((sum, value) => sum + value, 0) / heard.length;
        return (mean / 255) * 100;
      },
      close() {
        stopTracks();
        void graph.close();
      },
    };
  } catch (error) {
    stopTracks();
    throw error;
  }
}
