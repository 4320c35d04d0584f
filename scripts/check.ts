import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** One for each runtime, so that a page can't use Node.js and the main process no document. */
const PROJECTS = ['bridge', 'shell', 'shell/page', 'main', 'renderer', 'service', 'tests'];

const steps: [name: string, ...commands: string[][]][] = [
  ['types', ...PROJECTS.map((project) => ['tsc', '--noEmit', '-p', project])],
  ['format and lint', ['biome', 'check', '--error-on-warnings', '.']],
  ['tests', ['vitest', 'run', ...process.argv.slice(2)]],
];

for (const [name, ...commands] of steps) {
  console.log(`\n== ${name}`);
  const codes = await Promise.all(commands.map(run));
  if (codes.some((code) => code !== 0)) {
    console.error(`\nFailed: ${name}`);
    process.exit(1);
  }
}

function run([program = '', ...args]: string[]): Promise<number> {
  return new Promise((resolve) => {
    const child = spawn(join(root, 'node_modules', '.bin', program), args, {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit'],
    });
    child.on('exit', (code) => resolve(code ?? 1));
  });
}
