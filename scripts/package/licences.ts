import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('../..', import.meta.url));
const LICENCE_FILE = /^(licen[cs]e|copying|notice)/i;

interface LockedPackage {
  version?: string;
  license?: string;
  dev?: boolean;
  devOptional?: boolean;
}

/** The terms of what others have written and the package hands on: Node.js, and the packages of npm. */
export function licences(): string {
  const lock: { packages: Record<string, LockedPackage> } = JSON.parse(
    readFileSync(join(root, 'package-lock.json'), 'utf8'),
  );
  const packages = Object.entries(lock.packages)
    .filter(([path, { dev, devOptional }]) => path && !dev && !devOptional)
    .filter(([path]) => existsSync(join(root, path)))
    .map(([path, { version, license }]) => {
      const name = path.slice(path.lastIndexOf('node_modules/') + 'node_modules/'.length);
      return section(`${name} ${version}: ${license}`, termsIn(join(root, path)));
    });
  return [section(`Node.js ${process.version}`, termsOfNode()), ...packages].join('\n');
}

function section(title: string, terms: string): string {
  return `${'='.repeat(80)}\n${title}\n${'='.repeat(80)}\n\n${terms}\n`;
}

function termsIn(folder: string): string {
  const files = readdirSync(folder).filter((name) => LICENCE_FILE.test(name));
  return files.map((name) => readFileSync(join(folder, name), 'utf8').trim()).join('\n\n');
}

/** Beside the program in what nodejs.org gives out; distributions keep it with their documentation. */
function termsOfNode(): string {
  const place = join(dirname(process.execPath), '..');
  const documents = join(place, 'share', 'doc');
  const file = [
    join(place, 'LICENSE'),
    join(documents, 'nodejs', 'LICENSE'),
    join(documents, 'nodejs', 'copyright'),
  ].find((candidate) => existsSync(candidate));
  if (file) return readFileSync(file, 'utf8').trim();
  return `https://github.com/nodejs/node/blob/${process.version}/LICENSE`;
}
