import { createPublicKey } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { version } from '../../package.json';
import settings from '../../settings.json';
import { buildWhatIsStale } from '../build';
import { makeRelease } from './makeRelease';

const USAGE = `npm run package -- [--out DIR] [--settings FILE] [--key FILE] [--notes FILE]

  --out       where the archive goes; build/package unless told otherwise
  --settings  JSON with what differs from settings.json
  --key       private key (Ed25519, PEM) that signs the release; or its text in TAVIO_RELEASE_KEY
  --notes     text that people see with the update`;

const root = fileURLToPath(new URL('../..', import.meta.url));
const { out, settings: settingsFile, key, notes, help } = readArguments();
if (help) {
  console.log(USAGE);
  process.exit();
}
const sharedLibraries = Object.entries(process.config.variables).some(
  ([name, value]) => name.startsWith('node_shared') && value === true,
);
if (sharedLibraries) {
  console.error(
    'This Node.js needs libraries of this system, so it would not run elsewhere. Use one from nodejs.org.',
  );
  process.exit(1);
}

const privateKey = key ? readFileSync(key, 'utf8') : process.env.TAVIO_RELEASE_KEY;
const builtSettings = {
  ...settings,
  ...(settingsFile && JSON.parse(readFileSync(settingsFile, 'utf8'))),
};
// What is signed with this key can then update the package.
if (privateKey) builtSettings.updateKey ||= publicKeyOf(privateKey);

await buildWhatIsStale();
const outFolder = resolve(out);
const files = await makeRelease({
  version,
  settings: builtSettings,
  pages: join(root, 'dist'),
  outFolder,
  compress: true,
  privateKey,
  releaseNotes: notes && readFileSync(notes, 'utf8'),
});
for (const file of files) console.log(join(outFolder, file));
console.log(`It carries Node.js ${process.versions.node}, with which it was made.`);
console.log(`It signs in to ${builtSettings.apiOrigin}; --settings names another service.`);
if (!privateKey) console.log('Not signed: no installed Tavio will take it as an update.');
if (!builtSettings.updateKey) console.log('It has no key to check updates with, and takes none.');

function readArguments() {
  const text = { type: 'string' } as const;
  try {
    const { values } = parseArgs({
      options: {
        out: { ...text, default: join(root, 'build', 'package') },
        settings: text,
        key: text,
        notes: text,
        help: { type: 'boolean' },
      },
    });
    return values;
  } catch (error) {
    console.error(`${(error as Error).message}\n\n${USAGE}`);
    process.exit(2);
  }
}

function publicKeyOf(pem: string): string {
  return createPublicKey(pem).export({ type: 'spki', format: 'der' }).toString('base64');
}
