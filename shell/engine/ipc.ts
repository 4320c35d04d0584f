import type { MessageChannel, PagePacket } from '../../bridge';
import type { IpcControl, PageReport, ShellWindow } from '../desktopShell';
import { createListeners } from '../listeners';
import type { Reply } from './pageConnection';

export interface Ipc extends IpcControl {
  /** Hands a page's packet to its handler at once, so that a window's requests keep their order. */
  receive(sender: ShellWindow, packet: Exclude<PagePacket, { kind: 'shell' }>, reply: Reply): void;
  report(sender: ShellWindow, report: PageReport): void;
}

type Handler = (sender: ShellWindow, ...args: unknown[]) => unknown;
type MessageListener = (sender: ShellWindow, value: unknown) => void;

export function createIpc(): Ipc {
  const handlers = new Map<string, Handler>();
  const messageListeners = new Map<string, MessageListener[]>();
  const reports = createListeners<{
    report: (sender: ShellWindow, report: PageReport) => void;
  }>();

  return {
    handle(channel, handler) {
      handlers.set(channel, handler as Handler);
    },
    on(channel, listener) {
      const ofChannel = messageListeners.get(channel) ?? [];
      messageListeners.set(channel, [...ofChannel, listener as MessageListener]);
    },
    onPageReport: (listener) => reports.on('report', listener),
    report: (sender, report) => reports.fire('report', sender, report),
    receive(sender, packet, reply) {
      if (packet.kind === 'message') {
        deliver(sender, packet.channel, packet.value);
        return;
      }
      const { id, channel, args } = packet;
      answerRequest(id, reply, () => {
        const handler = handlers.get(channel);
        if (!handler) throw new Error(`No handler for "${channel}"`);
        return handler(sender, ...args);
      });
    },
  };

  function deliver(sender: ShellWindow, channel: MessageChannel, value: unknown): void {
    for (const listener of messageListeners.get(channel) ?? []) {
      try {
        listener(sender, value);
      } catch (error) {
        console.error(`[BRIDGE] A listener of "${channel}" failed:`, error);
      }
    }
  }
}

/** Runs the work now and answers when its result is there, however long that takes. */
export async function answerRequest(id: number, reply: Reply, work: () => unknown): Promise<void> {
  try {
    reply({ kind: 'answer', id, value: await work() });
  } catch (error) {
    reply({ kind: 'failure', id, error: error instanceof Error ? error.message : String(error) });
  }
}
