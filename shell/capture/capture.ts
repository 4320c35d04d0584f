import type { WebSocket } from 'ws';
import type { CaptureControl } from '../desktopShell';
import type { CaptureGrant } from './protocol';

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
