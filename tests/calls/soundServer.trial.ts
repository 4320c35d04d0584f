/*
 * Runs the app against a sound server of its own and kills that server in the middle of a call and
 * again before an incoming one. Sound is judged from outside the app, by recording what reaches
 * the loudspeaker. The server is started first, because its address goes into the environment of
 * the app, and closed last. A restart keeps the same socket, so the app finds the new server where
 * the old one was.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { ownFolders } from '../tavio';
import { type Caller, PATIENCE, startCaller } from './caller';

const CHLOE = 'Chloé Martin';
/** Far above what comes out of a loudspeaker on which nothing plays. */
const LOUD = 1000;

let server: Awaited<ReturnType<typeof startSoundServer>>;
let service: TestService;
let user: TestUser;
let ana: Caller;

beforeAll(async () => {
  server = await startSoundServer();
  service = await startTestService({ sampleWorld: true });
  user = await service.signUp('ana', { preferred_language: 'es' });
  ana = await startCaller(service.origin, user, 'es', { ...server.env, TAVIO_MICRO_FALSO: '' });
});

afterAll(async () => {
  await ana?.quit();
  await service?.close();
  await server?.close();
});

it('goes on with a call after a restart of the sound server, and rings for the next one', async () => {
  const { call, incomingCall } = ana.texts;
  await ana.openSetup(CHLOE);
  await ana.press(ana.main, call.callTo.replace('{{name}}', CHLOE));
  const window = await ana.callWindow();
  await server.plays();
  await server.restart();
  await server.plays();
  // Sound coming out is only half of it: the microphone must be taken up again, too, and the
  // button below shows that the person has not been muted by the restart.
  await expect.poll(() => ana.isListenedTo(window), PATIENCE).toBe(true);
  await window.getByRole('button', { name: call.mute, exact: true }).waitFor();
  await ana.press(window, call.endCall);
  await ana.hasNoCallWindow();

  // So soon after the last time, Tavio renews its own part of the sound only while it rings already.
  await server.restart();
  const { token } = await service.signUp('eva');
  await service.request('POST', '/api/calls/initiate', { token, body: { callee_id: user.id } });
  await ana.main.getByRole('button', { name: incomingCall.accept, exact: true }).waitFor();
  // Nobody accepts, so what is heard here is the ringing itself.
  await server.plays();
});

/** That of a real desktop, with a microphone and a loudspeaker. Needs the package "pulseaudio". */
async function startSoundServer() {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-sound-'));
  const socket = join(folder, 'socket');
  const address = { PULSE_SERVER: `unix:${socket}` };
  // Later entries win: the own folders and the address replace what the environment of the machine
  // says, so its real sound server is left alone.
  const env = { ...process.env, ...ownFolders(folder), XDG_RUNTIME_DIR: folder, ...address };
  const modules = [
    `module-native-protocol-unix auth-anonymous=1 socket=${socket}`,
    'module-null-sink sink_name=loudspeaker',
    'module-null-source source_name=microphone',
  ];
  let running: ChildProcess;

  async function start(): Promise<void> {
    // Each module becomes two arguments, "-L" and its text, so three modules give six.
    const loads = modules.flatMap((module) => ['-L', module]);
    // With -n the usual startup script is not read and only these modules exist; the idle time of
    // -1 keeps the server running without clients.
    const options = ['-n', '--exit-idle-time=-1', '--use-pid-file=no', ...loads];
    running = spawn('pulseaudio', options, { env, stdio: 'ignore' });
    // Rejects if the program cannot be started, for instance because it is not installed.
    await once(running, 'spawn');
    // A running process does not yet listen. The socket file shows that clients can be started.
    await vi.waitUntil(() => existsSync(socket), PATIENCE);
  }

  async function end(): Promise<void> {
    // Listened for before the kill, so that the exit cannot be missed.
    const ended = once(running, 'exit');
    running.kill('SIGKILL');
    await ended;
    // A killed process leaves its socket file behind, and start would take the old file for a sign
    // that the new server is ready.
    rmSync(socket, { force: true });
  }

  await start();
  return {
    env: address,
    async restart(): Promise<void> {
      await end();
      await start();
    },
    /** Waits until something comes out of the loudspeaker. */
    async plays(): Promise<void> {
      // The monitor of the loudspeaker gives back what is played on it, here as one channel of
      // 16-bit numbers.
      const options = ['--raw', '--format=s16le', '--channels=1', '--device=loudspeaker.monitor'];
      const listener = spawn('parecord', options, { env, stdio: ['ignore', 'pipe', 'ignore'] });
      for await (const sound of listener.stdout as AsyncIterable<Buffer>) {
        // Two bytes make one sample: a piece of 4096 bytes gives 2048, read at 0, 2, 4 and so on.
        const samples = Array.from({ length: sound.length >> 1 }, (_, at) =>
          sound.readInt16LE(2 * at),
        );
        if (samples.some((sample) => sample > LOUD)) break;
      }
      // The recorder would go on without end, so it is stopped once something loud was heard.
      listener.kill();
    },
    async close(): Promise<void> {
      await end();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
