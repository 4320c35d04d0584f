import { MicrophoneArbiter } from '../../core/sound';

/**
 * Whether what rings leaves the window in use: a call that runs in it, with a telephone, say, has to stay in
 * sight and in reach. With a dialog open that can't be, since it locks all that lies beside it.
 */
export const ringsBeside = (): boolean =>
  MicrophoneArbiter.keepsScreen() && !document.querySelector('dialog:modal');
