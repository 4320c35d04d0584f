// Loaded with the first use: this client is a quarter of all the code, and would hold up every start.
import { Agent, type Dispatcher, EnvHttpProxyAgent, request, fetch as sendRequest } from 'undici';
import { isOnThisComputer } from './settings';

const { env } = process;
const direct = new Agent();
/** By the proxy that this computer's environment names, which Node.js itself doesn't heed. */
const byProxy = new EnvHttpProxyAgent({
  httpProxy: withScheme(env.http_proxy ?? env.HTTP_PROXY),
  httpsProxy: withScheme(env.https_proxy ?? env.HTTPS_PROXY),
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

/** Other programs take a proxy without one as well. */
function withScheme(proxy: string | undefined): string | undefined {
  return proxy && !proxy.includes('://') ? `http://${proxy}` : proxy;
}
