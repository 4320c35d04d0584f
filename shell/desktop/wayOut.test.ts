import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { findOwnAddress, followWayOut } from './wayOut';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const HOME = ['192.168.1.5', '2001:db8:0:1:a:b:c:d'];
const OFFICE = ['10.0.0.7', '2001:db8:0:2:a:b:c:d'];
const [homeIpv4 = '', homeIpv6 = ''] = HOME;
const [, officeIpv6 = ''] = OFFICE;
const NOTHING = ['', ''];

it.each([
  ['another network', [HOME, OFFICE, OFFICE], 1],
  ['the same one after a while without any', [HOME, NOTHING, HOME], 0],
  ['another one after a while without any', [HOME, NOTHING, OFFICE], 1],
  ['no network', [HOME, NOTHING], 0],
  ['the first one', [NOTHING, HOME], 0],
  ['a tunnel that comes up and goes away', [HOME, OFFICE, HOME], 2],
  ['another half of an IPv6 address, as every day', [HOME, [homeIpv4, '2001:db8:0:1::9']], 0],
  ['IPv6 that comes later than IPv4', [[homeIpv4, ''], HOME], 0],
  [
    'another one with IPv6 only',
    [
      ['', homeIpv6],
      ['', officeIpv6],
    ],
    1,
  ],
  [
    'one with IPv6 in place of one with IPv4',
    [
      [homeIpv4, ''],
      ['', officeIpv6],
    ],
    1,
  ],
])('heeds %s', async (_name, looks, times) => {
  const tell = vi.fn();
  let seen: string[] = [];
  const stop = followWayOut(tell, async () => seen);
  for (seen of looks) await vi.advanceTimersByTimeAsync(1000);
  expect(tell).toHaveBeenCalledTimes(times);
  stop();
  seen = ['172.16.0.3', ''];
  await vi.advanceTimersByTimeAsync(5000);
  expect(tell).toHaveBeenCalledTimes(times);
});

it('knows with which address the system would send, or that it would not', async () => {
  expect(await findOwnAddress('udp4', '127.0.0.1')).toBe('127.0.0.1');
  // Only who asks for it may send to everybody.
  expect(await findOwnAddress('udp4', '255.255.255.255')).toBe('');
});
