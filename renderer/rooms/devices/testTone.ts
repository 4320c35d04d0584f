import { logger } from '../../core/log';

/** The types of the page don't know yet that a graph can choose its loudspeaker. */
type RoutedAudioContext = AudioContext & { setSinkId?(deviceId: string): Promise<void> };

const FREQUENCY_HZ = 440;
const LENGTH_SECONDS = 0.5;
const CLOSE_AFTER_MS = 600;

/** Plays on the default loudspeaker when the chosen one can't be had. False when nothing plays. */
export async function playTestTone(deviceId: string): Promise<boolean> {
  try {
    const graph: RoutedAudioContext = new AudioContext();
    await graph.setSinkId?.(deviceId).catch((error) => {
      logger.audio.warn('[AudioDeviceService] No se pudo establecer sinkId en AudioContext', error);
    });
    const tone = graph.createOscillator();
    const gain = graph.createGain();
    const start = graph.currentTime;
    tone.frequency.value = FREQUENCY_HZ;
    gain.gain.setValueAtTime(0.3, start);
    gain.gain.exponentialRampToValueAtTime(0.01, start + LENGTH_SECONDS);
    tone.connect(gain).connect(graph.destination);
    tone.start(start);
    tone.stop(start + LENGTH_SECONDS);
    setTimeout(() => void graph.close(), CLOSE_AFTER_MS);
    return true;
  } catch (error) {
    logger.audio.error('[AudioDeviceService] Error probando dispositivo:', error);
    return false;
  }
}
