import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { wipeAccountFiles } from './accountWipe';

/** A process of its own for the test: it is killed when the first file of many is gone. */
const [userData = '', account = '', ...folders] = process.argv.slice(2);

const { readdirSync, rmSync, unlinkSync } = fs;
fs.rmSync = (path, options) => {
  if (!options?.recursive) return rmSync(path, options);
  const [first = ''] = readdirSync(String(path));
  unlinkSync(join(String(path), first));
  process.kill(process.pid, 'SIGKILL');
};
syncBuiltinESMExports();

wipeAccountFiles(userData, folders, account);
