import type { callSocketService } from './callSocketService';
import type { messagingSocketService } from './messagingSocket';

type Line = typeof callSocketService | typeof messagingSocketService;

/** The one under way. Whatever happens next ends it: what it has opened by then may be dead again. */
let reopening: object | undefined;

export function closeLines(...lines: Line[]): void {
  reopening = undefined;
  for (const line of lines) line.disconnect();
}

/**
 * For lines that are dead though they don't look it: the computer has slept, or goes out by another network.
 * Often several tell of the same, and each line still opens once.
 */
export async function reopenLines(...lines: Line[]): Promise<void> {
  closeLines(...lines);
  const own = {};
  reopening = own;
  for (const line of lines) {
    // Whoever needed it meanwhile has opened it.
    if (reopening === own && !line.isConnected()) await line.forceReconnect();
  }
}
