// Loaded with the first use: this client is a quarter of all the code, and would hold up every start.
import { Agent, type Dispatcher, EnvHttpProxyAgent, request, fetch as sendRequest } from 'undici';
import { isOnThisComputer } from './settings';
import { secureContext } from './trustedAuthorities';

const { env } = process;
const direct = new Agent();
const httpsProxy = readProxy(env.https_proxy ?? env.HTTPS_PROXY);
/**
 * By the proxy that this computer's environment names, which Node.js itself doesn't heed. All that lies
 * outside speaks https, which goes by no other proxy.
 */
const byProxy = new EnvHttpProxyAgent({
  connect: { secureContext },
  // With it, the client speaks TLS to a SOCKS proxy, too.
  ...(httpsProxy.startsWith('https:') && { proxyTls: { secureContext } }),
  httpProxy: '',
  httpsProxy,
});

const wayTo = (address: string) => (isOnThisComputer(address) ? direct : byProxy);

export function sendUpload(
  address: string,
  options: Omit<Dispatcher.RequestOptions, 'origin' | 'path'>,
): Promise<Dispatcher.ResponseData> {
  return request(address, { ...options, dispatcher: wayTo(address) });
}

export const fetch: typeof sendRequest = (address, options) =>
  sendRequest(address, { ...options, dispatcher: wayTo(String(address)) });

/** As other programs do; empty for none, and for what this client can't use, which would stop everything. */
function readProxy(text = ''): string {
  const address = (text.includes('://') ? text : `http://${text}`)
    // Has the proxy look up the names, which this client always does.
    .replace(/^socks5h:/i, 'socks5:');
  const kind = URL.canParse(address) ? new URL(address).protocol : '';
  return ['http:', 'https:', 'socks5:', 'socks:'].includes(kind) ? address : '';
}
