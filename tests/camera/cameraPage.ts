/*
 * Builds the test pages, serves them on a local port and starts a browser whose camera plays a
 * film made from a still picture. The steps depend on each other: the film must exist before the
 * browser starts, and the build before the server offers it. Film and pages lie in one temporary
 * folder, which the returned close removes.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { preview } from 'vite';
import { buildPages } from '../../scripts/build';
import { visionRuntime } from '../../scripts/visionRuntime';
import { findEngine } from '../../shell/engine';
import { ownFolders } from '../tavio';

const here = fileURLToPath(new URL('.', import.meta.url));
const root = fileURLToPath(new URL('../..', import.meta.url));

/** A page with a camera that films a drawn person, under the same policy as those of Tavio. */
export async function openCameraPage({
  width,
  height,
}: {
  width: number;
  height: number;
}): Promise<{
  page: Page;
  /** Another such page, for somebody else. */
  openAnother(): Promise<Page>;
  close(): Promise<void>;
}> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-camera-'));
  const film = join(folder, 'person.mjpeg');
  // Two seconds at 20 frames a second make 40 equal frames, so differences between measurements
  // come from the effects and the transmission.
  const drawing = ['-loop', '1', '-t', '2', '-r', '20', '-i', join(here, 'person.png')];
  const size = ['-vf', `scale=${width}:${height}`, '-pix_fmt', 'yuvj420p', '-q:v', '2'];
  execFileSync('ffmpeg', ['-v', 'error', ...drawing, ...size, film]);
  const outDir = join(folder, 'pages');
  await buildPages({
    configFile: false,
    logLevel: 'error',
    root: here,
    publicDir: join(root, 'resources', 'page'),
    plugins: [visionRuntime()],
    build: { outDir, target: 'chrome120' },
  });
  const html = readFileSync(join(root, 'renderer', 'index.html'), 'utf8');
  // Takes the content attribute that names default-src and joins its lines, because a header value
  // cannot hold line breaks.
  const policy = /content="([^"]*default-src[^"]*)"/.exec(html)?.[1]?.replace(/\s+/g, ' ').trim();
  if (!policy) throw new Error('The pages have no policy');
  const server = await preview({
    configFile: false,
    logLevel: 'error',
    root: here,
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0, headers: { 'Content-Security-Policy': policy } },
  });
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    env: { ...process.env, ...ownFolders(folder) } as Record<string, string>,
    args: [
      // Computers for tests have no graphics card.
      '--enable-unsafe-swiftshader',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
      '--ignore-certificate-errors',
    ],
  });
  async function openPage(): Promise<Page> {
    // Each page made this way gets a browser context of its own, so the participants share no
    // storage, and each needs the permission.
    const page = await browser.newPage({ permissions: ['camera'] });
    // Port 0 leaves the choice to the system, so the address is known only from the running
    // server.
    await page.goto(server.resolvedUrls?.local[0] ?? '');
    return page;
  }
  return {
    page: await openPage(),
    openAnother: openPage,
    async close() {
      // The folder goes last, after the browser that plays its film and the server that reads its
      // pages.
      await browser.close();
      await server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
