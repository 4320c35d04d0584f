import type { PagePacket } from '../../bridge';
import type { Capture } from '../capture';
import type { NoticeControl, PermissionRule } from '../desktopShell';
import type { EngineWindow } from './engineWindow';
import { answerRequest, type Ipc } from './ipc';
import type { Reply } from './pageConnection';
import { createPageNotices } from './pageNotices';
import type { ShellRequests } from './pagePackets';
import type { SoundRenewal } from './soundRenewal';

export interface ShellRequestsNeeds {
  ipc: Ipc;
  rules: { request: PermissionRule };
  capture: Capture;
  notices: NoticeControl;
  pages: string;
  renewSound: SoundRenewal;
}

type Handlers = {
  [Name in keyof ShellRequests]: (
    window: EngineWindow,
    ...args: Parameters<ShellRequests[Name]>
  ) => ReturnType<ShellRequests[Name]> | Promise<ReturnType<ShellRequests[Name]>>;
};

/** Answers what the page script asks for itself. Values come from a page, and are checked here. */
export function createShellRequests(
  needs: ShellRequestsNeeds,
): (window: EngineWindow, packet: Extract<PagePacket, { kind: 'shell' }>, reply: Reply) => void {
  const notices = createPageNotices(needs);
  const handlers: Handlers = {
    report: needs.ipc.report,
    'open-window': (window, address) => window.askForWindow(String(address)),
    leave: (window, address) => void window.askToNavigate(String(address)),
    'move-window': (window) => window.startMove(),
    paste: (window) => window.paste(),
    permission: (window, name) => needs.rules.request(String(name), window.address() || null),
    capture(window) {
      const stopListening = window.on('closed', needs.capture.withdraw);
      return needs.capture.request(window.address() || null).finally(stopListening);
    },
    'renew-sound': (_window, search) => needs.renewSound(search),
    'show-notice': notices.show,
    'close-notice': (_window, id) => notices.close(id),
  };
  return (window, { id, name, value }, reply) =>
    void answerRequest(id, reply, () => {
      if (!Object.hasOwn(handlers, name)) throw new Error(`Unknown request "${name}"`);
      return handlers[name as keyof Handlers](window, value as never);
    });
}
