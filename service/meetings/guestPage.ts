import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { findCheckout } from '../checkout';
import { type Answer, bytes, type Call, type Router, refuse } from '../http';

/** No way out of the folder. */
const FILE_NAME = /^\w[\w.-]*$/;
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.tflite': 'application/octet-stream',
};

interface Needs {
  /** Where the built pages lie. */
  folder: string;
  /** The address under which the page and the service are reached. */
  origin(): string;
}

/** The page with which people without an account come into a meeting, at the address of its link. */
export function addGuestPage(router: Router, { folder, origin }: Needs): void {
  const openPage = async ({ params }: Call): Promise<Answer> => {
    const page = await readFile(join(folder, 'guest.html'), 'utf8');
    const settings = escapeText(JSON.stringify(settingsFor(origin())));
    const meta = `<meta name="tavio-settings" content="${settings}">`;
    const complete = page.replace(/<head[^>]*>/i, (head) => head + meta);
    // The link may hold somebody's own invitation.
    const headers = { 'Referrer-Policy': 'no-referrer' };
    const answer = bytes(Buffer.from(complete), TYPES['.html'] ?? '', headers);
    // Of a link that lost or gained something on its way, the page itself says so.
    const isLink = /^\d{9}$/.test(params.code ?? '') && !params.more;
    return isLink ? answer : { ...answer, status: 404 };
  };
  for (const path of ['/j/:code', '/j/:code/', '/j/:code/:more', '/j/:code/:more/']) {
    router.open('GET', path, openPage);
  }

  for (const path of ['/:file', '/:folder/:file', '/:folder/:inner/:file']) {
    router.open('GET', path, async ({ params }) => {
      const pieces = Object.values(params);
      const type = TYPES[extname(pieces.at(-1) ?? '')];
      if (!type || !pieces.every((piece) => FILE_NAME.test(piece))) return refuse(404, 'NOT_FOUND');
      const content = await readFile(join(folder, ...pieces)).catch(() => null);
      return content ? bytes(content, type) : refuse(404, 'NOT_FOUND');
    });
  }
}

/** What the page has to know of the installation, of which this service is a part. */
function settingsFor(origin: string) {
  const built = JSON.parse(readFileSync(join(findCheckout(), 'settings.json'), 'utf8'));
  return {
    version: '',
    apiOrigin: origin,
    // Nobody signs in on this page, and strangers read it.
    identityProvider: { ...built.identityProvider, clientSecret: '' },
    sites: { ...built.sites, meetings: origin },
    allowListedAccounts: [],
  };
}

function escapeText(text: string): string {
  return text.replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;');
}
