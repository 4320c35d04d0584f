import type { CaptureSource } from '../desktopShell';
import { readWindowState, type XConnection } from '../x11';
import { redirectWindows } from './redirectWindows';
import { readScreens, type ScreenArea, toSourceId } from './target';
import { takeThumbnail } from './thumbnail';
import { readWindowIcon } from './windowIcon';

/** Each one takes a process of its own. */
const THUMBNAILS_AT_ONCE = 6;

/** Screens first, then the windows from the topmost down. With a width or height of 0 without pictures. */
export async function readSources(
  x: XConnection,
  display: string,
  options: { width: number; height: number; icons: boolean },
): Promise<CaptureSource[]> {
  const [screens, windows] = await Promise.all([readScreens(x), readWindows(x)]);
  const sources: CaptureSource[] = [
    ...screens.map(({ crtc, name }) => ({
      id: toSourceId({ kind: 'screen', crtc }),
      name,
      thumbnail: '',
    })),
    ...(await Promise.all(
      windows.map(async (window) => ({
        id: toSourceId({ kind: 'window', window }),
        name: await readName(x, window),
        thumbnail: '',
        appIcon: options.icons
          ? readWindowIcon(await x.readBytes(window, '_NET_WM_ICON'))
          : undefined,
      })),
    )),
  ];
  if (options.width === 0 || options.height === 0) return sources;

  const places: (number | ScreenArea)[] = [...screens.map(({ area }) => area), ...windows];
  const endRedirection = await redirectWindows(x, windows);
  for (let at = 0; at < sources.length; at += THUMBNAILS_AT_ONCE) {
    await Promise.all(
      sources.slice(at, at + THUMBNAILS_AT_ONCE).map(async (source, index) => {
        const place = places[at + index];
        if (place !== undefined) source.thumbnail = await takeThumbnail(display, place, options);
      }),
    );
  }
  endRedirection();
  return sources;
}

/** Those that a person sees as windows. Of a minimised one there is no picture. */
async function readWindows(x: XConnection): Promise<number[]> {
  const managed = await x.readNumbers(x.root, '_NET_CLIENT_LIST_STACKING');
  const { _NET_WM_WINDOW_TYPE_DESKTOP: desktop, _NET_WM_WINDOW_TYPE_DOCK: panel } = x.atoms;
  const areOffered = await Promise.all(
    managed.map(async (window) => {
      const types = await x.readNumbers(window, '_NET_WM_WINDOW_TYPE');
      if (types.includes(desktop) || types.includes(panel)) return false;
      return (await readWindowState(x, window)).phase === 'shown';
    }),
  );
  return managed.filter((_, index) => areOffered[index]).reverse();
}

async function readName(x: XConnection, window: number): Promise<string> {
  const name = await x.readBytes(window, '_NET_WM_NAME');
  if (name.length > 0) return name.toString('utf8');
  return (await x.readBytes(window, 'WM_NAME')).toString('latin1');
}
