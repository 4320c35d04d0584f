import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { DATA_FOLDERS } from '../files';
import { wipeAccountFiles } from './accountWipe';

/** A process of its own for the test: it is killed when the first file of many is gone. */
const [userData = '', account = ''] = process.argv.slice(2);

const { readdirSync, unlinkSync } = fs;
fs.rmSync = (path) => {
  const [first = ''] = readdirSync(String(path));
  unlinkSync(join(String(path), first));
  process.kill(process.pid, 'SIGKILL');
};
syncBuiltinESMExports();

wipeAccountFiles(userData, DATA_FOLDERS, account);
