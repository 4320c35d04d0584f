import { openMicrophone } from '../../core/sound';

export interface AudioLevel {
  deviceId: string;
  /** A whole number from 0 to 100. */
  level: number;
  isSpeaking: boolean;
}

export interface LevelMeter {
  callback: (level: AudioLevel) => void;
  /** The microphone has gone, or only the computer's sound server has started anew. */
  onEnded?: () => void;
  close(): void;
}

const SPEAKING_ABOVE = 5;

/** Tells with every drawn frame how loud exactly this microphone is, untouched by any processing. */
export async function openLevelMeter(
  deviceId: string,
  callback: LevelMeter['callback'],
): Promise<LevelMeter> {
  const microphone = await openMicrophone({
    deviceId: { exact: deviceId },
    echoCancellation: false,
    noiseSuppression: false,
    autoGainControl: false,
  });
  let frame = 0;
  const meter: LevelMeter = {
    callback,
    close() {
      cancelAnimationFrame(frame);
      microphone.close();
    },
  };
  for (const track of microphone.stream.getTracks()) track.onended = () => meter.onEnded?.();
  const measure = () => {
    // First: the callback may close the meter.
    frame = requestAnimationFrame(measure);
    const level = Math.round(microphone.level());
    meter.callback({ deviceId, level, isSpeaking: level > SPEAKING_ABOVE });
  };
  measure();
  return meter;
}
