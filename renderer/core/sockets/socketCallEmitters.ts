import type { Socket } from 'socket.io-client';
import { handedIn } from '../handedIn';
import { logger } from '../log';
import type { CallClientEvents, Presence } from './callEvents';

const ONLINE_AGAIN_AFTER_MS = 1000;

/** What this window says of its person to a new connection. Only the main window may lie in the tray. */
export const presenceNow = handedIn((): Presence => ({ isOnline: true }));

/** What the window tells the service. Whatever can't be told now is dropped. */
export class SocketCallEmitters {
  private socket: Socket | null = null;
  private lastOnlineEmitTime = 0;
  /** The one that was told. A new connection knows nothing of it. */
  private lastOnlineConnection: string | undefined;

  setSocket(socket: Socket): void {
    this.socket = socket;
  }

  emit<Name extends keyof CallClientEvents>(event: Name, payload: CallClientEvents[Name]): boolean {
    if (!this.socket?.connected) {
      logger.socket.warn(`No se puede emitir ${event}: socket desconectado`);
      return false;
    }
    logger.socket.debug(`Emitiendo: ${event}`);
    this.socket.emit<string>(event, payload);
    return true;
  }

  /** Answers whether it was sent: once in a while is enough. */
  emitUserOnline(): boolean {
    const isRecent = Date.now() - this.lastOnlineEmitTime < ONLINE_AGAIN_AFTER_MS;
    if (isRecent && this.lastOnlineConnection === this.socket?.id) return false;
    if (!this.emit('user_status_update', presenceNow())) return false;
    this.lastOnlineEmitTime = Date.now();
    this.lastOnlineConnection = this.socket?.id;
    return true;
  }

  emitUserOffline(): void {
    if (!this.socket?.connected) return;
    this.emit('user_status_update', { isOnline: false });
    this.lastOnlineConnection = undefined;
  }

  anunciarLaPresencia(presence: Presence): void {
    this.emit('user_status_update', presence);
  }

  emitUserSpeaking(state: CallClientEvents['user_speaking']): void {
    this.emit('user_speaking', state);
  }

  requestOnlineUsers(): void {
    logger.contacts.log('👤 [SocketCallEmitters] Solicitando lista de usuarios online...');
    this.emit('get_online_users', {});
  }
}
