import type { BridgeResult, Opened } from '../../bridge';
import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { failureMessage } from '../failureMessage';
import { bringForward, createVisibleWindow, loadPage } from './appWindow';
import { createWindowSlot, type WindowSlot } from './windowSlot';

export interface SecondaryWindowKind {
  /** As the log calls it. */
  name: string;
  /** Tells the page its role. */
  query: Record<string, string>;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  logLines: {
    exists: string;
    opened: string;
    closed: string;
    notOpened: string;
    notClosed: string;
  };
  /** The window is gone, by whatever cause. */
  onClosed: () => void;
}

/** A visible window of which there is one at most, besides the main window. */
export interface SecondaryWindow<Data> {
  open(data: Data): BridgeResult<Opened>;
  close(): Promise<BridgeResult>;
  window(): ShellWindow | null;
  /** For its page: what the window was opened with. */
  fetchData: WindowSlot<Data>['fetchData'];
}

export function createSecondaryWindow<Data>(
  shell: DesktopShell,
  kind: SecondaryWindowKind,
): SecondaryWindow<Data> {
  const { name, query, logLines, onClosed, ...size } = kind;
  const slot = createWindowSlot<Data>();

  return {
    open(data) {
      try {
        const present = slot.window();
        if (present) {
          console.log(logLines.exists);
          bringForward(present);
          return { success: true, alreadyOpen: true };
        }
        slot.data = data;
        const window = createVisibleWindow(shell, { ...size, show: true });
        slot.fill(window, () => {
          console.log(logLines.closed);
          onClosed();
        });
        void loadPage(window, name, query);
        console.log(logLines.opened);
        return { success: true };
      } catch (error) {
        console.error(logLines.notOpened, error);
        return { success: false, error: failureMessage(error, 'The window did not open') };
      }
    },

    async close() {
      try {
        await slot.close();
        return { success: true };
      } catch (error) {
        console.error(logLines.notClosed, error);
        return { success: false, error: failureMessage(error, 'The window did not close') };
      }
    },

    window: slot.window,
    fetchData: slot.fetchData,
  };
}
