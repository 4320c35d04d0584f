export interface SeenRequest {
  method: string;
  path: string;
  headers: Record<string, string | undefined>;
  body: string;
}

/** A real HTTP server that remembers what it was asked. For tests that run in plain Node.js. */
export function startLoopbackServer(
  answer: (request: SeenRequest) => { status?: number; body?: string } | 'silence' | 'hang up',
): Promise<{ origin: string; requests: SeenRequest[]; close(): Promise<void> }>;
