/*
 * Checks which of the finished recordings have lost their audio and answers their ids, an empty
 * set until the first check is through.
 */
import { useEffect, useState } from 'react';
import type { MeetingRecording } from '../../../store';
import { isAudioGone } from '../isAudioGone';

/** By id. */
export function useGoneAudio(recordings: MeetingRecording[]): ReadonlySet<number> {
  const [gone, setGone] = useState<ReadonlySet<number>>(new Set());
  const finished = recordings.filter(({ estado }) => estado !== 'grabando' && estado !== 'pausada');

  // biome-ignore lint/correctness/useExhaustiveDependencies: a file may be missed when its state changes
  useEffect(() => {
    // A check that ends after the list changed or the component went away is dropped, so it can't
    // overwrite a newer one.
    let isShown = true;
    findGone(finished).then((found) => isShown && setGone(found));
    return () => {
      isShown = false;
    };
  }, [finished.map(({ id, estado }) => `${id} ${estado}`).join()]);

  return gone;
}

async function findGone(recordings: MeetingRecording[]): Promise<ReadonlySet<number>> {
  const answers = await Promise.all(recordings.map(isAudioGone));
  return new Set(recordings.filter((_, at) => answers[at]).map(({ id }) => id));
}
