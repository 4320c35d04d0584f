import { desktopApi, hasDesktop } from '../desktop';
import { handedIn } from '../handedIn';
import { logger } from '../log';
import { ACCOUNT_DELETED, SESSION_CLOSED } from '../net';
import { callSocketService, messagingSocketService } from '../sockets';
import { authService } from './authService';
import { deletionWish } from './deletionWish';
import { purgeLocalStorage } from './localStoragePurge';

/** For what still writes into the account's files, which go with the session. */
export const beforeSignOut = handedIn(async () => {});
/** For what others wrote and the page's storage holds, which isn't encrypted. */
export const forgetStoredTexts = handedIn(() => {});

/** A session that is being ended. */
export interface Ending {
  accountId: string | null;
  /** Otherwise the service has ended it. */
  isOwnWish: boolean;
  /** Why the service has, if it says so. */
  reason?: unknown;
}

type Step = [label: string, step: (ending: Ending) => unknown];

const HANG_UP: Step[] = [
  ['socket principal', () => callSocketService.disconnect()],
  ['socket de mensajería', () => messagingSocketService.disconnect()],
];

const CLEAN_UP: Step[] = [
  ['borrar los ficheros', (ending) => deleteFiles(ending)],
  ['olvidar los textos guardados', forgetStoredTexts],
  // The name and the address of who leaves have just been deleted there.
  ['purgar el almacén local', purgeLocalStorage],
];

/** The windows close before the sockets go down, and the service is told while there is a token. */
const STEPS: Step[] = [
  // At once: the person may quit before all this is done.
  ['anotar qué ficheros se borran', (ending) => deleteFiles(ending, { isLater: true })],
  ['olvidar la sesión guardada', (ending) => authService.forgetStoredSession(ending)],
  ['parar la grabación', beforeSignOut],
  ['cerrar la ventana de llamada', () => hasDesktop() && desktopApi.callWindow.close()],
  ['cerrar la sala de reunión', () => hasDesktop() && desktopApi.meetingWindow.close()],
  [
    'cerrar la traducción presencial',
    () => hasDesktop() && desktopApi.localTranslationWindow.close(),
  ],
  ['marcarse fuera', () => callSocketService.setUserOffline()],
  ...HANG_UP,
  // On a bad line the service is long in answering.
  ...CLEAN_UP,
  ['avisar al servidor', (ending) => authService.logout(ending)],
  // Shown or online again during that wait, the window has brought all this back, for who has just left.
  ...HANG_UP,
  ...CLEAN_UP,
];

/** A step that fails stops none of the others. */
export async function runSignOutSteps(ending: Ending): Promise<void> {
  for (const [label, step] of STEPS) {
    try {
      await step(ending);
    } catch (error) {
      logger.auth.error(`Error en logout (${label}):`, error);
    }
  }
}

/**
 * The service doesn't keep them for ever, so they go only where the person wants it: what a session that
 * just ended leaves here is there when they come back.
 */
async function deleteFiles(ending: Ending, when: { isLater?: true } = {}): Promise<void> {
  const { accountId, isOwnWish, reason } = ending;
  const isDeleted = reason === ACCOUNT_DELETED;
  const isWanted = isOwnWish || isDeleted || reason === SESSION_CLOSED;
  if (!isWanted || !accountId || !hasDesktop()) return;
  const answer = await desktopApi.borrarLosFicherosDeLaCuenta(accountId, {
    withRecordings: isOwnWish || (isDeleted && deletionWish.isThere(accountId)),
    withDatabase: isDeleted,
    ...when,
  });
  if (!answer.success) throw new Error(answer.error);
}
