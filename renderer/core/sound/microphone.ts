import { AUDIO_CONFIG } from '../constants';

export interface Microphone {
  stream: MediaStream;
  /** From 0 to 100. */
  level(): number;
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
    const analyser = graph.createAnalyser();
    analyser.fftSize = 256;
    graph.createMediaStreamSource(stream).connect(analyser);
    const loudness = new Uint8Array(analyser.frequencyBinCount);
    return {
      stream,
      level() {
        analyser.getByteFrequencyData(loudness);
        const mean = loudness.reduce((sum, value) => sum + value, 0) / loudness.length;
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
