import type { DevTools } from './devTools';
import { PAGE_ORIGIN } from './pagePackets';

/** By a policy of the computer's administrator: no window opens, however often it is tried. */
export class EngineForbidden extends Error {
  constructor(reason: string, policy: string) {
    super(`Chromium can't start. ${reason} (policy "${policy}")`);
  }
}

export async function stopAtProhibition(devTools: DevTools): Promise<void> {
  // An engine that ends meanwhile says so itself.
  const policy = await findProhibition(devTools).catch(() => null);
  if (!policy) return;
  throw new EngineForbidden(
    'The administrator of this computer has forbidden what Tavio needs of it',
    policy,
  );
}

/** Comes in place of every window where people must sign in to the browser first. */
const PROFILE_PICKER = 'chrome://profile-picker';

/** An administrator's policy with which the engine shows no window of Tavio's, however often it is tried. */
export async function findProhibition(devTools: DevTools): Promise<string | null> {
  const { targetInfos } = await devTools.send('Target.getTargets');
  if (targetInfos.some(({ url }) => url.startsWith(PROFILE_PICKER))) return 'BrowserSignin';
  // The engine attaches it by itself, or else never will. Others that it keeps to itself, as a company's
  // extensions, count for nothing.
  const page = targetInfos.find(({ url, attached }) => !attached && url.startsWith(PAGE_ORIGIN));
  const mayAttach = !page || (await tryToAttach(devTools, page.targetId));
  return mayAttach ? null : 'DeveloperToolsAvailability';
}

/** In a session of its own, so that nobody takes the page for one that has just opened. */
async function tryToAttach(devTools: DevTools, targetId: string): Promise<boolean> {
  const { sessionId } = await devTools.send('Target.attachToBrowserTarget');
  try {
    await devTools.session(sessionId).send('Target.attachToTarget', { targetId, flatten: true });
    return true;
  } catch (error) {
    return !(error as Error).message.includes('Not allowed');
  } finally {
    devTools.send('Target.detachFromTarget', { sessionId }).catch(() => {});
  }
}
