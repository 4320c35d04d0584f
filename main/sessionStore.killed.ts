import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { createFakeShell } from '../shell/fakeShell';
import { registerPersistentStore } from './sessionStore';

/**
 * A process of its own for the test: sets one value, and dies without warning at the file operation
 * with the given number. A write is half done by then.
 */
const [userData = '', deadlyOperation = ''] = process.argv.slice(2);

let operations = 0;
const isDeadly = () => ++operations === Number(deadlyOperation);
const die = () => process.kill(process.pid, 'SIGKILL');

const { writeSync } = fs;
fs.writeSync = ((file: number, bytes: Uint8Array, offset: number, length: number) => {
  if (!isDeadly()) return writeSync(file, bytes, offset, length);
  writeSync(file, bytes, offset, length >> 1);
  return die();
}) as never;
for (const name of ['openSync', 'fsyncSync', 'closeSync', 'renameSync', 'rmSync'] as const) {
  const operation = fs[name] as (...args: unknown[]) => unknown;
  fs[name] = ((...args: unknown[]) => (isDeadly() ? die() : operation(...args))) as never;
}
syncBuiltinESMExports();

const shell = createFakeShell();
shell.computer.paths = { ...shell.computer.paths, userData };
registerPersistentStore(shell);
await shell.ask(shell.windows.create(), 'persistent-store:set', 'token', 'new');
