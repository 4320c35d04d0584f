import { desktopApi, hasDesktop } from '../../core/desktop';
import { currentAccountId } from '../../core/session';
import { GrabacionesDatabase } from '../../store';
import { isAudioGone } from './isAudioGone';

/** Whether sound lies on this computer of which there are no minutes yet. */
export async function hasRecordingsToLose(): Promise<boolean> {
  const accountId = currentAccountId();
  if (!hasDesktop() || !accountId) return false;
  const sound = await desktopApi.actas.hayAudio(accountId).catch(() => null);
  if (sound?.success && !sound.hayAudio) return false;
  // Without the database nobody knows of minutes.
  const answer = await desktopApi.db.all('SELECT 1', []).catch(() => null);
  if (!answer?.success) return true;
  for (const recording of await GrabacionesDatabase.todas()) {
    if (recording.estado === 'lista') continue;
    if (recording.estado === 'grabando' || !(await isAudioGone(recording))) return true;
  }
  return false;
}
