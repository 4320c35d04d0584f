/*
 * Gives a screen the device lists, the live levels of monitored microphones and the functions to
 * act on them. The lists are read when the screen appears and replaced when the service reports a
 * change. Levels flow from the service's callback into `audioLevels`, while `monitored` remembers
 * which ids were started. When the screen goes, listening and monitoring end.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { watchDevices } from '../../core/sound';
import { type AudioDeviceLists, audioDeviceService } from './audioDeviceService';
import type { AudioDevice } from './deviceNames';
import type { AudioLevel } from './levelMeter';

export interface AudioDevices extends AudioDeviceLists {
  isLoading: boolean;
  error: string | null;
  /** By device id, of every microphone that is monitored. */
  audioLevels: Record<string, AudioLevel>;
  refreshDevices(): Promise<void>;
  startMonitoring(deviceId: string): Promise<boolean>;
  stopMonitoring(deviceId: string): void;
  stopAllMonitoring(): void;
  testOutputDevice(deviceId: string): Promise<boolean>;
  getSuggestedOutput(inputDeviceId: string): AudioDevice | undefined;
}

/** The computer's microphones and loudspeakers, as long as the screen shows. */
export function useAudioDevices(): AudioDevices {
  const [devices, setDevices] = useState<AudioDeviceLists>({ inputs: [], outputs: [] });
  const [isLoading, setIsLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);
  const [audioLevels, setAudioLevels] = useState<Record<string, AudioLevel>>({});
  // A ref, since a change needs no render and the callbacks can stay the same functions
  // throughout.
  const monitored = useRef(new Set<string>());

  const refreshDevices = useCallback(async () => {
    setIsLoading(true);
    setError(null);
    try {
      // A failed read leaves the earlier lists in place beside the error.
      setDevices(await audioDeviceService.getAllDevices());
    } catch (failure) {
      logger.audio.error('[useAudioDevices] Error:', failure);
      setError((failure instanceof Error && failure.message) || 'Error desconocido');
    }
    setIsLoading(false);
  }, []);

  const startMonitoring = useCallback(async (deviceId: string) => {
    if (monitored.current.has(deviceId)) return true;
    // Added before the wait, so a second call while the microphone opens answers true without
    // starting again. A failed start takes the id out, so it can be tried anew.
    monitored.current.add(deviceId);
    // Levels are measured with every drawn frame, so an unchanged one keeps the same object and
    // spares a render: 12 after 12 changes nothing, 13 does.
    const isRunning = await audioDeviceService.startAudioLevelMonitoring(deviceId, (level) =>
      setAudioLevels((levels) =>
        levels[deviceId]?.level === level.level ? levels : { ...levels, [deviceId]: level },
      ),
    );
    if (!isRunning) monitored.current.delete(deviceId);
    return isRunning;
  }, []);

  // Stopped at the service first: a level that came later would put the removed entry back.
  const stopMonitoring = useCallback((deviceId: string) => {
    audioDeviceService.stopAudioLevelMonitoring(deviceId);
    monitored.current.delete(deviceId);
    setAudioLevels(({ [deviceId]: _stopped, ...others }) => others);
  }, []);

  /** Also what other screens of the window began: only one of them shows at a time. */
  const stopAllMonitoring = useCallback(() => {
    audioDeviceService.stopAllMonitoring();
    monitored.current.clear();
    setAudioLevels({});
  }, []);

  // Both callbacks keep their identity, so a mere render, such as one for a new level, doesn't
  // subscribe again or stop the monitoring.
  useEffect(() => {
    void refreshDevices();
    const unsubscribe = audioDeviceService.onDeviceChange((inputs, outputs) =>
      setDevices({ inputs, outputs }),
    );
    // Of a wireless headset that is switched on the engine tells only once it is asked.
    const stopAsking = watchDevices(() => {});
    return () => {
      stopAsking();
      unsubscribe();
      stopAllMonitoring();
    };
  }, [refreshDevices, stopAllMonitoring]);

  return {
    ...devices,
    isLoading,
    error,
    audioLevels,
    refreshDevices,
    startMonitoring,
    stopMonitoring,
    stopAllMonitoring,
    testOutputDevice: (deviceId) => audioDeviceService.testOutputDevice(deviceId),
    getSuggestedOutput: (deviceId) => audioDeviceService.getSuggestedOutput(deviceId),
  };
}
