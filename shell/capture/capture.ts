import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { promisify } from 'node:util';
import type { WebSocket } from 'ws';
import type { CaptureControl } from '../desktopShell';
import { connectToDisplay, type XConnection } from '../x11';
import type { CaptureGrant } from './protocol';
import { readSources } from './sources';
import { streamTarget } from './streamTarget';
import { type CaptureTarget, parseSourceId } from './target';

/** The page opens the stream at once; a grant that waits longer was for a page that has gone. */
const GRANT_VALID_MS = 30_000;

export interface Capture extends CaptureControl {
  /** A page asks to capture. Null is the refusal, which the page sees as "NotAllowedError". */
  request(frameAddress: string | null): Promise<CaptureGrant | null>;
  /**
   * Sends the granted source over the socket until either side ends it. Each id counts once and soon;
   * for any other the socket is closed and the answer is false.
   */
  stream(streamId: string, socket: WebSocket): boolean;
  /** Ends every capture. */
  close(): void;
}

/** Without a display or ffmpeg there is nothing to capture, and a line in the log says why. */
export function createCapture({ display }: { display: string | null }): Capture {
  const grants = new Map<string, CaptureTarget>();
  const sockets = new Set<WebSocket>();
  let opening: Promise<OpenDisplay> | undefined;
  let askMainProcess: Parameters<CaptureControl['setRequestHandler']>[0] = async () => null;

  /** Opened with the first use, since most runs capture nothing. */
  async function open(): Promise<OpenDisplay | null> {
    const forget = () => {
      opening = undefined;
    };
    opening ??= openDisplay(display, forget);
    try {
      return await opening;
    } catch (error) {
      forget();
      console.error(`[CAPTURE] No screen can be shared: ${(error as Error).message}`);
      return null;
    }
  }

  return {
    async sources(options) {
      const opened = await open();
      return opened ? readSources(opened.x, opened.display, options) : [];
    },

    setRequestHandler(handler) {
      askMainProcess = handler;
    },

    async request(frameAddress) {
      const source = await askMainProcess(frameAddress);
      const target = source && parseSourceId(source.id);
      if (!target || !(await open())) return null;
      const streamId = randomUUID();
      grants.set(streamId, target);
      setTimeout(() => grants.delete(streamId), GRANT_VALID_MS).unref();
      return {
        streamId,
        name: source.name,
        surface: target.kind === 'screen' ? 'monitor' : 'window',
      };
    },

    stream(streamId, socket) {
      const target = grants.get(streamId);
      grants.delete(streamId);
      if (!target) {
        socket.close();
        return false;
      }
      sockets.add(socket);
      socket.once('close', () => sockets.delete(socket));
      void open().then((opened) => {
        if (opened) return streamTarget(opened.x, opened.display, target, socket);
        socket.close();
      });
      return true;
    },

    close() {
      for (const socket of sockets) socket.terminate();
      void opening?.then(({ x }) => x.close()).catch(() => {});
      opening = undefined;
    },
  };
}

interface OpenDisplay {
  x: XConnection;
  display: string;
}

async function openDisplay(display: string | null, onLost: () => void): Promise<OpenDisplay> {
  if (!display) throw new Error('there is no display');
  await promisify(execFile)('ffmpeg', ['-version']).catch(() => {
    throw new Error('ffmpeg is not installed');
  });
  const x = await connectToDisplay(display);
  x.onLost(onLost);
  return { x, display };
}
