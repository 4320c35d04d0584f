import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type MessageBus as Client, createClient, type DefinedInterface } from 'dbus-native';

/** A message bus of its own for tests, which offers nothing but what they bring. */
export interface TestBus {
  readonly address: string;
  /** Another program on the bus, which offers these objects under the name. */
  offer(service: string, objects: Record<string, DefinedInterface[]>): Promise<Client>;
  /** Every program loses its connection; the address stays. */
  restart(): Promise<void>;
  stop(): Promise<void>;
}

export async function startTestBus(): Promise<TestBus> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bus-'));
  const address = `unix:path=${folder}/bus`;
  const configuration = join(folder, 'bus.conf');
  writeFileSync(
    configuration,
    `<busconfig>
      <type>session</type>
      <listen>${address}</listen>
      <policy context="default">
        <allow send_destination="*" eavesdrop="true"/>
        <allow eavesdrop="true"/>
        <allow own="*"/>
      </policy>
    </busconfig>`,
  );
  let run = await startBus(configuration);

  return {
    address,
    async offer(service, objects) {
      const program = createClient({ busAddress: address, plainValues: true, returnBigInt: true });
      program.connection.on('error', () => {});
      for (const [path, definitions] of Object.entries(objects)) {
        for (const definition of definitions) await program.export(path, definition);
      }
      await program.requestName(service, 0);
      return program;
    },
    async restart() {
      await stopBus(run);
      run = await startBus(configuration);
    },
    async stop() {
      await stopBus(run);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** The bus lives as long as "cat", which ends with this process however that ends. */
async function startBus(configuration: string): Promise<ChildProcess> {
  const run = spawn(
    'dbus-run-session',
    [`--config-file=${configuration}`, '--', 'sh', '-c', 'echo ready; cat'],
    { stdio: ['pipe', 'pipe', 'ignore'] },
  );
  await once(run.stdout, 'data');
  return run;
}

async function stopBus(run: ChildProcess): Promise<void> {
  run.stdin?.end();
  await once(run, 'exit');
}
