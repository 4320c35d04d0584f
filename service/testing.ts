import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { io, type Socket } from 'socket.io-client';
import { Agent, fetch } from 'undici';
import { readCertificate } from './http';
import { type ServiceOptions, startService } from './service';

export type TestServiceOptions = Partial<ServiceOptions>;

export interface TestUser {
  id: string;
  username: string;
  email: string;
  password: string;
  token: string;
}

interface TestRequest {
  token?: string;
  body?: unknown;
  headers?: Record<string, string>;
}

export interface TestAnswer {
  status: number;
  headers: { get(name: string): string | null };
  // Tests read answers as the pages do, without knowing their types beforehand.
  // biome-ignore lint/suspicious/noExplicitAny: any JSON value
  body: any;
}

export type TestService = Awaited<ReturnType<typeof startTestService>>;

const PASSWORD = 'Segura-1234';

/**
 * Starts the local service on a free port, with a data folder of its own that goes when it stops.
 * Accounts are confirmed at once and find an empty world, unless the options say otherwise.
 */
export async function startTestService(options: TestServiceOptions = {}) {
  const ownFolder = options.dataFolder ? null : mkdtempSync(join(tmpdir(), 'tavio-service-'));
  const settings: ServiceOptions = {
    port: 0,
    sampleWorld: false,
    confirmEmailAfterMs: 0,
    ...options,
    dataFolder: options.dataFolder ?? ownFolder ?? '',
  };
  let service = await startService(settings);
  const { origin } = service;
  const certificate = readCertificate();
  const agent = new Agent({ connect: { ca: certificate } });
  const connections = new Set<Socket>();

  /** A REST call. A plain value is sent as JSON; forms and bytes are sent as what they are. */
  async function request(
    method: string,
    path: string,
    { token, body, headers }: TestRequest = {},
  ): Promise<TestAnswer> {
    const isForm = body instanceof FormData || body instanceof URLSearchParams;
    const isReady = isForm || body instanceof Uint8Array || body === undefined;
    const content = new Response(
      isReady ? (body as Uint8Array<ArrayBuffer>) : JSON.stringify(body),
    );
    const answer = await fetch(origin + path, {
      method,
      body: body === undefined ? undefined : await content.arrayBuffer(),
      redirect: 'manual',
      dispatcher: agent,
      headers: {
        'Content-Type': (isForm && content.headers.get('Content-Type')) || 'application/json',
        ...(token && { Authorization: `Bearer ${token}` }),
        ...headers,
      },
    });
    const isJson = answer.headers.get('Content-Type')?.startsWith('application/json');
    return {
      status: answer.status,
      headers: answer.headers,
      body: isJson ? await answer.json() : Buffer.from(await answer.arrayBuffer()),
    };
  }

  /** As if everybody had closed their windows; else all of them come back after each restart. */
  function disconnect(): void {
    for (const socket of connections) socket.disconnect();
    connections.clear();
  }

  return {
    origin,
    certificate,
    request,
    disconnect,

    /** An account that has finished its sign-up. */
    async signUp(username: string, profile: Record<string, string> = {}): Promise<TestUser> {
      const email = `${username}@example.org`;
      const consents = { accept_terms: true, accept_privacy: true };
      const registered = await request('POST', '/api/auth/register', {
        body: { email, password: PASSWORD, deviceId: `device-${username}`, ...consents },
      });
      const { token } = registered.body;
      await request('POST', '/api/auth/username', { token, body: { username } });
      await request('PATCH', '/api/users/profile', { token, body: profile });
      return { id: registered.body.user.id, username, email, password: PASSWORD, token };
    },

    /** The same person with another device. */
    async signInAgain(user: TestUser): Promise<TestUser> {
      const { email, password } = user;
      const body = { email, password, deviceId: randomUUID() };
      return { ...user, token: (await request('POST', '/api/auth/login', { body })).body.token };
    },

    /** From now on for an hour, unless the settings say otherwise. */
    async planMeeting({ token }: { token: string }, settings: object = {}) {
      const now = Date.now();
      const body = { title: 'Plan', starts_at: now, ends_at: now + 3_600_000, ...settings };
      return (await request('POST', '/api/scheduled-meetings', { token, body })).body.data;
    },

    /** A connection like that of a window; it ends with the service at the latest. */
    connect(namespace: '/' | '/messaging', token: string): Socket {
      const socket = io(origin + namespace, {
        auth: { token },
        ca: certificate,
        forceNew: true,
        reconnectionDelay: 50,
        reconnectionDelayMax: 200,
      });
      connections.add(socket);
      return socket;
    },

    drain: (notice: Parameters<typeof service.drain>[0]) => service.drain(notice),

    /** Somebody in a room who talks, and is filmed, without any client. */
    joinSpeaker: (...speaker: Parameters<typeof service.joinSpeaker>) =>
      service.joinSpeaker(...speaker),

    /** Whatever kind they are, and whoever holds them. */
    endCalls: () => service.endCalls(),

    /** Ends the service for `whileDown` and starts it again with the same data and address. */
    async restart(
      whileDown: () => Promise<void> | void = () => {},
      changes: TestServiceOptions = {},
    ): Promise<void> {
      await service.close();
      await whileDown();
      const port = Number(new URL(origin).port);
      service = await startService({ ...settings, port, ...changes });
    },

    async close(): Promise<void> {
      disconnect();
      await agent.destroy();
      await service.close();
      if (ownFolder) rmSync(ownFolder, { recursive: true, force: true });
    },
  };
}

/** What a window sends for a text; the fields that a test doesn't care about are made up. */
export function textMessage(
  target: { receiver_id: string } | { group_id: string } | { meeting_id: string },
  text: string,
) {
  const others = 'group_id' in target ? 'group' : 'direct';
  const type = 'meeting_id' in target ? 'meeting' : others;
  return {
    id: randomUUID(),
    type: 'text',
    conversation_type: type,
    text,
    sent_at: Date.now(),
    ...target,
  };
}

/** The payload of the next event of this name. */
// biome-ignore lint/suspicious/noExplicitAny: any JSON value
export function next(socket: Socket, event: string): Promise<any> {
  return new Promise((resolve) => socket.once(event, resolve));
}
