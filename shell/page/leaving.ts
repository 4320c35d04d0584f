import type { PageSetup } from '../engine/pagePackets';
import type { Connection } from './connection';

/** Keeps the page where it is: what leads elsewhere is reported, and the main process decides. */
export function guardLeaving(connection: Connection, setup: PageSetup): void {
  const openElsewhere = (address: string) => void connection.askShell('open-window', address);

  window.open = (address) => {
    if (address) openElsewhere(new URL(address, document.baseURI).href);
    return null;
  };
  for (const press of ['click', 'auxclick'] as const) {
    addEventListener(press, (event) => {
      const link = linkOf(event);
      if (!link || event.defaultPrevented || !opensWindow(link, event)) return;
      event.preventDefault();
      openElsewhere(link.href);
    });
  }

  /** The page itself goes to another page of the application, or loads anew. */
  let isLeaving = false;
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    // A download leaves the page where it is.
    if (sameDocument || event.downloadRequest !== null) return;
    if (new URL(url).origin !== location.origin) {
      event.preventDefault();
      void connection.askShell('leave', url);
      return;
    }
    isLeaving = true;
    setTimeout(() => {
      isLeaving = false;
    });
  });
  if (!setup.canRefuseClose) return;
  // Without this the engine closes the window before anyone could refuse.
  addEventListener('beforeunload', (event) => {
    if (!isLeaving) event.preventDefault();
  });
}

function linkOf(event: MouseEvent): HTMLAnchorElement | null {
  const [pressed] = event.composedPath();
  return pressed instanceof Element ? pressed.closest<HTMLAnchorElement>('a[href]') : null;
}

const MIDDLE_BUTTON = 1;

function opensWindow(link: HTMLAnchorElement, event: MouseEvent): boolean {
  if (event.type === 'auxclick') return event.button === MIDDLE_BUTTON;
  const isForWindow = event.ctrlKey || event.shiftKey || event.metaKey;
  return isForWindow || (link.target !== '' && link.target !== '_self');
}
