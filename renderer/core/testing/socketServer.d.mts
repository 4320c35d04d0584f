export interface Presented {
  /** In the authentication payload. */
  token?: string;
  /** In the request's header. */
  authorization?: string;
}

export interface SocketServer {
  readonly origin: string;
  /** What each connection presented, also those that were refused. */
  readonly tries: Presented[];
  /** What the pages said, in order of arrival. */
  readonly received: [event: string, payload: unknown][];
  /** How many lasting connections still hope for an answer on the lost way. */
  readonly waiting: number;
  /** Null lets a connection in; after "silence" it waits for an answer that was lost. */
  refuse: (presented: Presented) => Error | 'silence' | null;

  start(): void;
  stop(): Promise<void>;
  /** Begins anew, as soon as the pages have left and all that they said has arrived. */
  forget(): Promise<void>;
  emit(event: string, payload?: unknown): void;
  /** Like a network that fails for a moment. */
  breakConnections(): void;
  /** Like a way that dies just after the next connection has begun: nothing is answered from then on. */
  loseTheNext(): void;
  /** Tells the pages to go. */
  endConnections(): void;
}

/** A real Socket.IO server with both namespaces, which can go away and come back. */
export function startSocketServer(): SocketServer;
