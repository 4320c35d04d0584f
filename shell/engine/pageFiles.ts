import { createReadStream } from 'node:fs';
import { readFile, realpath, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type RuntimeSettings, SETTINGS_META_NAME } from '../../bridge';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Files of this folder carry their content's hash in their name. */
const HASHED_FOLDER = '/assets/';

export async function answerFile(
  pages: string,
  request: IncomingMessage,
  response: ServerResponse,
  pathname: string,
): Promise<void> {
  const path = await findFile(pages, pathname);
  if (!path) return refuse(response, 404);
  const { size } = await stat(path);
  const range = parseRange(request.headers.range, size);
  const { start, end } = range ?? { start: 0, end: size - 1 };
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${size}`);
  response.writeHead(range ? 206 : 200, {
    'Accept-Ranges': 'bytes',
    'Content-Length': end - start + 1,
    'Content-Type': TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
    // The engine keeps the compiled form of a script beside the cached file, which saves start time.
    'Cache-Control': pathname.startsWith(HASHED_FOLDER)
      ? 'public, max-age=31536000, immutable'
      : 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  });
  if (request.method === 'HEAD' || size === 0) response.end();
  else await pipeline(createReadStream(path, { start, end }), response);
}

/** The page's file, with what only the running application knows written into it. */
export async function answerDocument(
  response: ServerResponse,
  document: {
    pages: string;
    developmentServer?: string;
    path: string;
    settings: RuntimeSettings;
    title?: string;
  },
): Promise<void> {
  const { developmentServer, pages, path } = document;
  const html = developmentServer
    ? await readDevelopmentPage(`${developmentServer}${path}`)
    : await readFile(join(pages, 'index.html'), 'utf8');
  answerText(response, 'text/html', completeDocument(html, document));
}

async function readDevelopmentPage(address: string): Promise<string> {
  const answer = await fetch(address, { headers: { accept: 'text/html' } });
  if (!answer.ok) throw new Error(`The development server answers ${answer.status}`);
  return answer.text();
}

function completeDocument(
  html: string,
  { settings, title }: { settings: RuntimeSettings; title?: string },
): string {
  const meta = `<meta name="${SETTINGS_META_NAME}" content="${escapeText(JSON.stringify(settings))}">`;
  // Functions, since a text in this place would give "$&" and the like a meaning.
  const complete = html.replace(/<head[^>]*>/i, (head) => `${head}${meta}`);
  if (title === undefined) return complete;
  return complete.replace(/<title>[^<]*<\/title>/i, () => `<title>${escapeText(title)}</title>`);
}

export function answerText(response: ServerResponse, type: string, text: string): void {
  const body = Buffer.from(text);
  response.writeHead(200, {
    'Content-Length': body.length,
    'Content-Type': `${type}; charset=utf-8`,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(body);
}

export function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'Content-Length': 0 });
  response.end();
}

/** Null for what is no file, or lies outside of the folder, also by way of a link. */
async function findFile(folder: string, pathname: string): Promise<string | null> {
  try {
    const [inside, path] = await Promise.all([
      realpath(folder),
      realpath(join(folder, decodeURIComponent(pathname))),
    ]);
    const isFile = path.startsWith(inside + sep) && (await stat(path)).isFile();
    return isFile ? path : null;
  } catch {
    return null;
  }
}

/** Media elements ask for parts of a file. What is no single part within it gets the whole file. */
function parseRange(
  header: string | undefined,
  size: number,
): { start: number; end: number } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return null;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end } : null;
}

function escapeText(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}
