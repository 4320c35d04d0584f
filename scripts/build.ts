import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BuildOptions, build as bundle, type Plugin } from 'esbuild';
import { build as buildWithVite, type InlineConfig } from 'vite';
import { takeTurn } from './setup.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const stampFile = join(root, 'build', 'stamp');

const pageSources = [
  'bridge',
  'renderer',
  'locales',
  'resources/page',
  'vite.config.ts',
  'scripts/visionRuntime.ts',
];
const programSources = ['bridge', 'shell', 'main', 'service', 'scripts', 'settings.json'];
const packageSources = ['package.json', 'package-lock.json'];

/** Builds what has changed since the last build: the pages into `dist`, the programs into `build`. */
export async function buildWhatIsStale(): Promise<void> {
  const turn = takeTurn('build');
  try {
    await buildAlone();
  } finally {
    turn.end();
  }
}

/** Whether what was built at this time is no longer the newest. */
export function hasChangedSince(timeMs: number): boolean {
  const last = readStamps();
  const now = currentStamps();
  const isStale = last.pages !== now.pages || last.programs !== now.programs;
  return isStale || statSync(stampFile).mtimeMs > timeMs;
}

async function buildAlone(): Promise<void> {
  const stamps = currentStamps();
  const last = readStamps();
  const work: Promise<unknown>[] = [];
  if (last.pages !== stamps.pages || !existsSync(join(root, 'dist', 'index.html'))) {
    work.push(buildPagesAlone());
  }
  if (last.programs !== stamps.programs || !existsSync(join(root, 'build', 'main.js'))) {
    work.push(buildPrograms({ outFolder: join(root, 'build') }));
  }
  if (work.length === 0) return;
  console.error('Building Tavio ...');
  await Promise.all(work);
  writeFileSync(stampFile, JSON.stringify(stamps));
}

function buildPagesAlone(): Promise<void> {
  return buildPages({ configFile: join(root, 'vite.config.ts'), logLevel: 'warn' });
}

export async function buildPages(config: InlineConfig): Promise<void> {
  const { NODE_ENV } = process.env;
  // Tests have a value of their own there, with which the pages would get the slow React of developers.
  process.env.NODE_ENV = 'production';
  await buildWithVite(config);
  if (NODE_ENV === undefined) delete process.env.NODE_ENV;
  else process.env.NODE_ENV = NODE_ENV;
}

export interface ProgramsBuild {
  outFolder: string;
  /** What is built into a package, by the names of the files that hold it for a checkout. */
  packaged?: Record<'settings.json' | 'package.json', object>;
}

/**
 * The main process and the script that runs in every page before its own; for a checkout also the local
 * service.
 */
export async function buildPrograms({ outFolder, packaged }: ProgramsBuild): Promise<void> {
  mkdirSync(outFolder, { recursive: true });
  const common: BuildOptions = {
    absWorkingDir: root,
    outdir: outFolder,
    bundle: true,
    logLevel: 'warning',
    sourcemap: packaged ? false : 'linked',
    define: { IS_PACKAGED: String(packaged !== undefined) },
    plugins: packaged ? [replaceFiles(packaged)] : [],
  };
  await Promise.all([
    bundle({
      ...common,
      entryPoints: {
        main: 'main/entry.ts',
        ...(!packaged && { sharedService: 'scripts/sharedService.ts' }),
      },
      entryNames: '[name]',
      platform: 'node',
      format: 'esm',
      target: 'node20',
      splitting: true,
      chunkNames: 'parts/[name]-[hash]',
      // Native modules, and packages that look for files beside their own.
      external: ['better-sqlite3-multiple-ciphers', 'x11'],
      banner: {
        js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
      },
    }),
    bundle({
      ...common,
      entryPoints: { bridgeScript: 'shell/page/index.ts' },
      platform: 'browser',
      format: 'iife',
      target: 'chrome120',
      sourcemap: false,
      minify: true,
    }),
  ]);
}

function replaceFiles(files: Record<string, object>): Plugin {
  return {
    name: 'replace-files',
    setup(build) {
      build.onLoad({ filter: /\.json$/ }, ({ path }) => {
        const content = files[relative(root, path)];
        return content && { contents: JSON.stringify(content), loader: 'json' };
      });
    },
  };
}

function readStamps(): { pages?: string; programs?: string } {
  return existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : {};
}

const currentStamps = () => ({
  pages: stampOf(pageSources),
  programs: stampOf(programSources),
});

/** Changes with every file that is added, removed or written. */
function stampOf(sources: string[]): string {
  const hash = createHash('sha256');
  const add = (path: string) => {
    const entry = statSync(join(root, path), { throwIfNoEntry: false });
    if (entry?.isDirectory()) {
      for (const name of readdirSync(join(root, path)).sort()) add(`${path}/${name}`);
    } else if (entry && !path.includes('.test.')) {
      hash.update(`${path} ${entry.size} ${entry.mtimeMs}\n`);
    }
  };
  for (const source of [...sources, ...packageSources]) add(source);
  return hash.digest('hex');
}
