import type { DesktopApi } from '../../bridge';

/** The shell puts it into every window of the application; a page in a plain browser lacks it. */
const host = globalThis as { desktopApi?: DesktopApi };

/**
 * The one object through which a page reaches the computer. Looked up at each use, since a page's
 * first script may run before it is there. Ask `hasDesktop` first where a page may lack it for good.
 */
export const desktopApi = new Proxy({} as DesktopApi, {
  get: (_target, name) => Reflect.get(host.desktopApi ?? {}, name),
});

export function hasDesktop(): boolean {
  return host.desktopApi !== undefined;
}
