import { join } from 'node:path';
import type { Notice, NoticeControl } from '../desktopShell';
import type { EngineWindow } from './engineWindow';
import { PAGE_ORIGIN, type PageNotice, type ShellEvents } from './pagePackets';

/** Shows the notices that pages make themselves, through the desktop instead of the engine. */
export interface PageNotices {
  show(window: EngineWindow, notice: PageNotice): void;
  close(id: string): void;
}

export function createPageNotices(needs: { notices: NoticeControl; pages: string }): PageNotices {
  const shown = new Map<string, Notice>();

  return {
    show(window, { id, title, body, silent, icon }) {
      const tell = (event: ShellEvents['notice']['event']) =>
        window.connection.send({ kind: 'shell', name: 'notice', value: { id, event } });
      if (!needs.notices.isSupported()) {
        tell('error');
        return;
      }
      const notice = needs.notices.create({
        title: String(title),
        body: String(body),
        silent: silent === true,
        icon: pictureFile(needs.pages, String(icon)),
      });
      shown.set(id, notice);
      notice.on('click', () => {
        if (window.isDestroyed()) return;
        if (window.isMinimized()) window.restore();
        window.show();
        window.focus({ insists: true });
        tell('click');
      });
      notice.on('close', () => {
        shown.delete(id);
        tell('close');
      });
      notice.on('failed', () => {
        shown.delete(id);
        tell('error');
      });
      notice.show();
      tell('show');
    },
    close: (id) => shown.get(id)?.close(),
  };
}

/** Desktops take a picture as a file, so only those of the page folder can be shown. */
function pictureFile(pages: string, address: string): string | undefined {
  if (!URL.canParse(address)) return undefined;
  // Still encoded: a "%2f" could lead out of the folder, and the pictures' names need none.
  const { origin, pathname } = new URL(address);
  return origin === PAGE_ORIGIN ? join(pages, pathname) : undefined;
}
