import { desktopApi, hasDesktop } from '../../core/desktop';
import { isAudioGone } from './isAudioGone';
import { GrabacionesDatabase } from './recordingsDatabase';

/** Whether sound lies on this computer of which there are no minutes yet. */
export async function hasRecordingsToLose(): Promise<boolean> {
  if (!hasDesktop()) return false;
  // What can't be read may well be there.
  const answer = await desktopApi.db.all('SELECT 1', []).catch(() => null);
  if (!answer?.success) return true;
  for (const recording of await GrabacionesDatabase.todas()) {
    if (recording.estado === 'lista') continue;
    if (recording.estado === 'grabando' || !(await isAudioGone(recording))) return true;
  }
  return false;
}
