import { SOUND_RENEWED_EVENT } from '../../../bridge';

/**
 * Hears that the computer's sound server has started anew, until the answer is called: what played is silent,
 * and every microphone that was open has ended.
 */
export function onSoundRenewed(listener: () => void): () => void {
  addEventListener(SOUND_RENEWED_EVENT, listener);
  return () => removeEventListener(SOUND_RENEWED_EVENT, listener);
}
