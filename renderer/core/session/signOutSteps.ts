import { desktopApi, hasDesktop } from '../desktop';
import { handedIn } from '../handedIn';
import { logger } from '../log';
import { callSocketService, messagingSocketService } from '../sockets';
import { authService } from './authService';
import { purgeLocalStorage } from './localStoragePurge';

/** For what still writes into the account's files, which go with the session. */
export const beforeSignOut = handedIn(async () => {});
/** For what others wrote and the page's storage holds, which isn't encrypted. */
export const forgetStoredTexts = handedIn(() => {});

/** The windows close before the sockets go down, and the service is told while there is a token. */
const STEPS: [label: string, step: () => unknown][] = [
  ['parar la grabación', beforeSignOut],
  ['cerrar la ventana de llamada', () => hasDesktop() && desktopApi.callWindow.close()],
  ['cerrar la sala de reunión', () => hasDesktop() && desktopApi.meetingWindow.close()],
  [
    'cerrar la traducción presencial',
    () => hasDesktop() && desktopApi.localTranslationWindow.close(),
  ],
  ['marcarse fuera', () => callSocketService.setUserOffline()],
  ['socket principal', () => callSocketService.disconnect()],
  ['socket de mensajería', () => messagingSocketService.disconnect()],
  ['avisar al servidor', () => authService.logout()],
  // Shown or online again during that wait, the window has brought them back, for who has just left.
  ['socket principal, otra vez', () => callSocketService.disconnect()],
  ['socket de mensajería, otra vez', () => messagingSocketService.disconnect()],
  ['olvidar los textos guardados', forgetStoredTexts],
  // The name and the address of who leaves have just been deleted there.
  ['purgar el almacén local', purgeLocalStorage],
];

/** A step that fails stops none of the others. */
export async function runSignOutSteps(): Promise<void> {
  for (const [label, step] of STEPS) {
    try {
      await step();
    } catch (error) {
      logger.auth.error(`Error en logout (${label}):`, error);
    }
  }
}
