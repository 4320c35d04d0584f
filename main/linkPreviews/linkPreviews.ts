import type { BridgeResult, LinkPreview } from '../../bridge';
import { fetch } from '../outside';
import {
  createPublicFetch,
  ForbiddenDestination,
  internet,
  type Network,
  type PublicFetch,
  readAtMost,
} from './publicFetch';
import { readWebPage } from './webPage';

const PAGE_TIMEOUT_MS = 5_000;
const PICTURE_TIMEOUT_MS = 8_000;
const MAX_PAGE_BYTES = 10_485_760;
const MAX_PICTURE_BYTES = 5_242_880;

/** Many sites show their titles only to a browser. */
const BROWSER_HEADERS = {
  'user-agent':
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) ' +
    'Chrome/120.0.0.0 Safari/537.36',
  'Accept-Language': 'en-US,en;q=0.9,es;q=0.8',
};

const REFUSALS = {
  address: '🔗 [Preview] Dirección no permitida para vista previa',
  name: '🔗 [Preview] El nombre resuelve a una dirección de casa',
  redirect: '🔗 [Preview] La redirección acabó en una dirección no permitida',
};

interface Needs {
  network?: Network;
  serviceOrigin?: string;
}

/**
 * Cards for the links in messages. A link can come from anybody, so it is followed only to places
 * on the internet, never to this computer or its neighbours, and only for so long and so much.
 */
export function createLinkPreviews({ network = internet, serviceOrigin }: Needs) {
  const fetchPublic = createPublicFetch(network);

  /**
   * Before somebody has signed in to a hotel's network, every page that nothing vouches for is the hotel's. The
   * service can't be had there, either.
   */
  async function isGenuine(address: string): Promise<boolean> {
    if (!serviceOrigin || new URL(address).protocol !== 'http:') return true;
    const signal = AbortSignal.timeout(PAGE_TIMEOUT_MS);
    const answer = fetch(serviceOrigin, { method: 'HEAD', redirect: 'manual', signal });
    return answer.then(
      () => true,
      () => false,
    );
  }

  return {
    async downloadPicture(
      address: string,
    ): Promise<BridgeResult<{ base64: string; mimeType: string }>> {
      try {
        return await downloadPicture(address, fetchPublic);
      } catch (error) {
        const isForbidden = error instanceof ForbiddenDestination;
        return { success: false, error: isForbidden ? 'DESTINO_NO_PERMITIDO' : 'FALLO' };
      }
    },

    async readPreview(address: string): Promise<BridgeResult<{ data: LinkPreview }>> {
      try {
        const [preview, isOurs] = await Promise.all([
          readPreview(address, fetchPublic),
          isGenuine(address),
        ]);
        if (!isOurs) throw new Error('Perhaps it is a page of the network, and not of the link');
        return { success: true, data: { ...preview, domain: domainOf(address) } };
      } catch (error) {
        if (error instanceof ForbiddenDestination) {
          console.warn(REFUSALS[error.foundIn]);
          return { success: false, error: 'DESTINO_NO_PERMITIDO' };
        }
        console.error('Error fetching link preview:', error);
        return { success: true, data: { url: address, domain: domainOf(address) } };
      }
    },
  };
}

async function downloadPicture(address: string, fetchPublic: PublicFetch) {
  const response = await fetchPublic(address, { signal: AbortSignal.timeout(PICTURE_TIMEOUT_MS) });
  if (!response.ok) {
    await response.body?.cancel();
    return { success: false, error: `HTTP_${response.status}` } as const;
  }
  const bytes = await readAtMost(response, MAX_PICTURE_BYTES);
  if (!bytes?.length) return { success: false, error: 'TAMANO' } as const;
  const contentType = response.headers.get('content-type') || 'image/jpeg';
  const mimeType = contentType.replace(/;.*/, '').trim();
  if (!mimeType.startsWith('image/') || isWebPage(bytes)) {
    return { success: false, error: 'NO_ES_IMAGEN' } as const;
  }
  return { success: true, base64: bytes.toString('base64'), mimeType } as const;
}

async function readPreview(
  address: string,
  fetchPublic: PublicFetch,
): Promise<Omit<LinkPreview, 'domain'>> {
  const response = await fetchPublic(address, {
    headers: BROWSER_HEADERS,
    signal: AbortSignal.timeout(PAGE_TIMEOUT_MS),
  });
  const url = response.url;
  const contentType = response.headers.get('content-type') ?? 'text/html';
  if (!response.ok || !/^(text\/html|application\/xhtml\+xml)\b/i.test(contentType)) {
    await response.body?.cancel();
    if (!response.ok) throw new Error(`The page answered ${response.status}`);
    return { url, image: url };
  }
  const bytes = await readAtMost(response, MAX_PAGE_BYTES);
  if (!bytes) throw new Error('The page is too long');
  if (bytes.includes(0)) throw new Error('The page is no text');
  return { url, ...readWebPage(bytes, contentType, url) };
}

/** Some sites send a page in a picture's place and still call it a picture. */
function isWebPage(bytes: Buffer): boolean {
  return /^\s*<(!doctype html|html|head|body|script)\b/i.test(bytes.toString('latin1', 0, 512));
}

function domainOf(address: string): string {
  return new URL(address).hostname.replace(/^www\./, '');
}
