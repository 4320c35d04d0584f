import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type { DialogControl, FileFilter, ShellWindow } from '../desktopShell';
import { type BusObject, type MessageBus, type TypedValue, typedRecord } from './messageBus';
import { PORTAL, portalRequest } from './portal';

const CHOOSER: BusObject = { ...PORTAL, interface: 'org.freedesktop.portal.FileChooser' };

export interface FileDialogNeeds {
  appName: string;
  /** The window's number at the X server, null when it has none. The dialog stays in front of it. */
  nativeWindowId: (window: ShellWindow) => number | null;
  /** Takes over where the desktop offers no file dialogs. */
  fallback: DialogControl;
}

/** The desktop's own file dialogs. */
export function createFileDialogs(bus: MessageBus, needs: FileDialogNeeds): DialogControl {
  /** Null where the desktop offers no such dialog. */
  async function show(
    method: 'OpenFile' | 'SaveFile',
    parent: ShellWindow,
    options: Record<string, TypedValue>,
  ): Promise<{ choice: Promise<string[] | null> } | null> {
    if (!(await bus.isThere())) return null;
    const window = needs.nativeWindowId(parent);
    const token = `tavio_${randomBytes(8).toString('hex')}`;
    const sender = bus.ownName().slice(1).replaceAll('.', '_');
    const request = portalRequest(`${PORTAL.path}/request/${sender}/${token}`);
    const { choice, stop } = awaitChoice(bus, request); // the answer can overtake the call's own
    try {
      await bus.call(
        CHOOSER,
        method,
        'ssa{sv}',
        window === null ? '' : `x11:${window.toString(16)}`,
        needs.appName,
        typedRecord({ handle_token: ['s', token], ...options }),
      );
      return {
        choice: choice.then((addresses) => addresses?.flatMap(pathOf) ?? null),
      };
    } catch {
      stop();
      // If it is only slow, its dialog must not come up beside the other one.
      bus.call(request, 'Close').catch(() => {});
      return null;
    }
  }

  return {
    async open(parent, options) {
      const dialog = await show('OpenFile', parent, {
        multiple: ['b', options.multiple],
        ...filterOptions(options.filters, inEveryCase),
      });
      return dialog ? dialog.choice : needs.fallback.open(parent, options);
    },
    async save(parent, options) {
      const dialog = await show('SaveFile', parent, {
        current_name: ['s', options.defaultName],
        // Some desktops add this ending themselves to a new name, and can't read another one out of a pattern.
        ...filterOptions(options.filters, (extension) => extension),
      });
      if (!dialog) return needs.fallback.save(parent, options);
      return (await dialog.choice)?.[0] ?? null;
    },
  };
}

/** Nothing for a name that can't be written as text: the other files are chosen all the same. */
function pathOf(address: string): string[] {
  try {
    return [fileURLToPath(address)];
  } catch (error) {
    console.warn('A chosen file is left out:', error);
    return [];
  }
}

/** The chosen files' addresses, null when the person cancelled. Fails when the portal goes away. */
function awaitChoice(
  bus: MessageBus,
  request: BusObject,
): { choice: Promise<string[] | null>; stop: () => void } {
  let stop = () => {};
  const choice = new Promise<string[] | null>((resolve, reject) => {
    const stopAnswer = bus.onSignal(
      { interface: request.interface, member: 'Response', path: request.path },
      (outcome: number, results: { uris?: string[] }) => {
        stop();
        resolve(outcome === 0 ? (results.uris ?? []) : null);
      },
    );
    let owner = '';
    const stopFollowing = bus.followService(PORTAL.service, (present) => {
      if (owner && present !== owner) {
        stop();
        reject(new Error('The file dialog went away'));
      }
      owner = present;
    });
    stop = () => {
      stopAnswer();
      stopFollowing();
    };
  });
  choice.catch(() => {}); // a failed call already tells of it
  return { choice, stop };
}

function filterOptions(
  filters: FileFilter[],
  patternOf: (extension: string) => string,
): Record<string, TypedValue> {
  if (filters.length === 0) return {};
  const glob = 0;
  return {
    filters: [
      'a(sa(us))',
      filters.map(({ name, extensions }) => [
        name,
        extensions.map((extension) => [
          glob,
          extension === '*' ? '*' : `*.${patternOf(extension)}`,
        ]),
      ]),
    ],
  };
}

/** Some desktops tell "JPG" from "jpg". */
function inEveryCase(extension: string): string {
  return extension.replace(
    /\p{Letter}/gu,
    (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`,
  );
}
