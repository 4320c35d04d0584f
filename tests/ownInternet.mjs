import dns from 'node:dns/promises';
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';

/**
 * Loaded into the main process before its own code: every site under ".example" then lives on this
 * computer, at the port of the variable, though it looks like one of the internet.
 */
const port = Number(process.env.TEST_SITES_PORT);
const isSite = (host) => host?.endsWith('.example');

const { lookup } = dns;
dns.lookup = async (host, options) =>
  isSite(host) ? [{ address: '93.184.216.34', family: 4 }] : lookup(host, options);
syncBuiltinESMExports();

const { connect } = net;
net.connect = (options, ...rest) =>
  connect(isSite(options.host) ? { host: '127.0.0.1', port } : options, ...rest);
