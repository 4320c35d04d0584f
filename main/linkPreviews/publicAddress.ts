import { BlockList, isIP } from 'node:net';

const LOCAL_NAMES = ['localhost', 'ip6-localhost', 'ip6-loopback'];
const LOCAL_ENDINGS = ['.local', '.internal', '.localhost', '.home.arpa'];

/** Also finds the IPv4 ones when they are written as IPv6. */
const privateNetworks = new BlockList();
for (const [network, prefix] of [
  ['127.0.0.0', 8],
  ['10.0.0.0', 8],
  ['0.0.0.0', 8],
  ['192.168.0.0', 16],
  ['172.16.0.0', 12],
  ['169.254.0.0', 16],
] as const) {
  privateNetworks.addSubnet(network, prefix, 'ipv4');
}
for (const [network, prefix] of [
  ['::1', 128],
  ['::', 128],
  ['fe80::', 16],
  ['fc00::', 7],
] as const) {
  privateNetworks.addSubnet(network, prefix, 'ipv6');
}

/** Whether a web address may name something on the internet, as far as its text tells. */
export function isPublicWebAddress(text: string): boolean {
  const { protocol, hostname } = URL.canParse(text) ? new URL(text) : {};
  if (!hostname || (protocol !== 'http:' && protocol !== 'https:')) return false;
  return (
    !LOCAL_NAMES.includes(hostname) &&
    !LOCAL_ENDINGS.some((ending) => hostname.endsWith(ending)) &&
    !isPrivateIp(hostname.replace(/^\[|\]$/g, ''))
  );
}

/** False for what is no IP address. */
export function isPrivateIp(address: string): boolean {
  const version = isIP(address);
  return version !== 0 && privateNetworks.check(address, version === 4 ? 'ipv4' : 'ipv6');
}
