import { useEffect, useState } from 'react';
import { desktopApi } from '../../../core/desktop';
import type { MeetingRecording } from '../recordingsDatabase';

/** The recordings whose sound isn't on this computer any more, as after a sign-out here. */
export function useGoneAudio(recordings: MeetingRecording[]): ReadonlySet<number> {
  const [gone, setGone] = useState<ReadonlySet<number>>(new Set());
  const finished = recordings.filter(({ estado }) => estado !== 'grabando' && estado !== 'pausada');

  // biome-ignore lint/correctness/useExhaustiveDependencies: their files don't change with their states
  useEffect(() => {
    let isShown = true;
    findGone(finished).then((found) => isShown && setGone(found));
    return () => {
      isShown = false;
    };
  }, [finished.map(({ id }) => id).join()]);

  return gone;
}

async function findGone(recordings: MeetingRecording[]): Promise<ReadonlySet<number>> {
  const answers = await Promise.all(
    recordings.map(({ ruta }) => desktopApi.actas.tamano(ruta).catch(() => null)),
  );
  const isGone = (_: unknown, at: number) => answers[at]?.success && !answers[at].bytes;
  return new Set(recordings.filter(isGone).map(({ id }) => id));
}
