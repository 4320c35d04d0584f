import { desktopApi } from '../../core/desktop';
import type { MeetingRecording } from '../../store';

/** Whether its sound isn't on this computer any more, as after a sign-out here. */
export async function isAudioGone({ ruta }: MeetingRecording): Promise<boolean> {
  const answer = await desktopApi.actas.tamano(ruta).catch(() => null);
  return answer?.success === true && !answer.bytes;
}
