import { vi } from 'vitest';

export type Reply = { status?: number; body?: unknown } | 'no answer';

interface SeenRequest {
  /** Such as "POST /auth/login". */
  call: string;
  authorization: string | null;
  body: unknown;
}

/** Takes the place of the network. Each call is answered as told, and all others with a 404. */
export function fakeService() {
  const requests: SeenRequest[] = [];
  const replies: Record<string, Reply | (() => Reply | Promise<Reply>)> = {};
  vi.stubGlobal(
    'fetch',
    async (address: string, { method = 'GET', headers, body }: RequestInit) => {
      const call = `${method} ${new URL(address).pathname.replace('/api', '')}`;
      const authorization = new Headers(headers).get('Authorization');
      const sent = typeof body === 'string' ? JSON.parse(body) : (body ?? undefined);
      requests.push({ call, authorization, body: sent });
      const known = replies[call] ?? { status: 404 };
      const reply = typeof known === 'function' ? await known() : known;
      if (reply === 'no answer') throw new TypeError('Failed to fetch');
      return new Response(JSON.stringify(reply.body ?? {}), { status: reply.status ?? 200 });
    },
  );
  return {
    replies,
    requests,
    /** How often the service was asked this. */
    count: (call: string) => requests.filter((request) => request.call === call).length,
  };
}
