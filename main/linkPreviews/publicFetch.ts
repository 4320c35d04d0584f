import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import type { LookupFunction } from 'node:net';
import { Agent, buildConnector, fetch, type Response } from 'undici';
import { secureContext } from '../trustedAuthorities';
import { isPrivateIp, isPublicWebAddress } from './publicAddress';

const MAX_REDIRECTS = 10;

/** The way to the internet, so that tests can have an internet of their own. */
export interface Network {
  /** Every address of a host. */
  resolve(hostName: string): Promise<LookupAddress[]>;
  /** Opens connections to these addresses only, whatever host a request names. */
  connectTo(addresses: LookupAddress[]): buildConnector.connector;
}

export const internet: Network = {
  resolve: (hostName) => lookup(hostName, { all: true }),
  connectTo(addresses) {
    const known: LookupFunction = (_hostName, options, callback) => {
      if (options.all) callback(null, addresses);
      else callback(null, addresses[0]?.address ?? '', addresses[0]?.family);
    };
    return buildConnector({ secureContext, lookup: known });
  },
};

/** An address leads, or may lead, to this computer or to the network around it. */
export class ForbiddenDestination extends Error {
  constructor(readonly foundIn: 'address' | 'name' | 'redirect') {
    super('The destination is not public');
  }
}

export type PublicFetch = (
  address: string,
  request: { signal: AbortSignal; headers?: Record<string, string> },
) => Promise<Response>;

/** Fetches what strangers' links name, from the internet alone, and so for every redirect. */
export function createPublicFetch(network: Network): PublicFetch {
  const dispatcher = new Agent({
    pipelining: 0, // Each request has a connection of its own, closed with it.
    // The test lies here, where the connection begins: a name that is looked up once for the test
    // and again for the connection can lead to two places.
    connect(options, callback) {
      publicAddressesOf(options.hostname, network)
        .then((addresses) => network.connectTo(addresses)(options, callback))
        .catch((error) => callback(error, null));
    },
  });

  return async (firstAddress, request) => {
    let address = firstAddress;
    for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
      if (!isPublicWebAddress(address)) {
        throw new ForbiddenDestination(redirects ? 'redirect' : 'address');
      }
      const response = await fetch(address, { ...request, dispatcher, redirect: 'manual' }).catch(
        (error) => {
          if (!(error.cause instanceof ForbiddenDestination)) throw error;
          throw new ForbiddenDestination(redirects ? 'redirect' : 'name');
        },
      );
      const target = response.headers.get('location');
      if (response.status < 300 || response.status > 399 || target === null) return response;
      await response.body?.cancel();
      address = new URL(asText(target), address).href;
    }
    throw new Error('Too many redirects');
  };
}

/** The client reads headers as bytes, and some addresses stand there with their accents. */
function asText(header: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Buffer.from(header, 'latin1'));
  } catch {
    return header;
  }
}

/** The whole body, or null when it is longer: then no more of it is read. */
export async function readAtMost(response: Response, maxBytes: number): Promise<Buffer | null> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > maxBytes) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

async function publicAddressesOf(hostName: string, network: Network): Promise<LookupAddress[]> {
  const addresses = await network.resolve(hostName).catch(() => []);
  if (addresses.length === 0 || addresses.some(({ address }) => isPrivateIp(address))) {
    throw new ForbiddenDestination('name');
  }
  return addresses;
}
