import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { defineInterface } from 'dbus-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { connectToBus, sessionBusAddress } from './messageBus';
import { startTestBus } from './testBus';

const ECHO = { service: 'org.example.Echo', path: '/echo', interface: 'org.example.Echo' };

describe('without a bus', () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'tavio-no-bus-'));
  });
  afterEach(() => rmSync(folder, { recursive: true, force: true }));

  it.each([
    ['no address', () => ''],
    ['an address of no known kind', () => 'carrier-pigeon:loft=3'],
    ['nobody at the address', () => `unix:path=${folder}/gone`],
  ])('fails each call and nothing else: %s', async (_case, address) => {
    const bus = connectToBus(address());
    const owners: string[] = [];
    bus.followService(ECHO.service, (owner) => owners.push(owner));
    await expect(bus.call(ECHO, 'Say')).rejects.toThrow();
    expect(await bus.isThere()).toBe(false);
    expect(await bus.offers(ECHO.service)).toBe(false);
    expect(owners).toEqual([]);
    bus.close();
  });

  it('gives up on one that never says a word', async () => {
    const mute = createServer(() => {}).listen(`${folder}/mute`);
    const bus = connectToBus(`unix:path=${folder}/mute`, 50);
    expect(await bus.isThere()).toBe(false);
    mute.close();
  });

  it('looks for the session bus where it usually is', () => {
    expect(sessionBusAddress({})).toBe('');
    expect(sessionBusAddress({ XDG_RUNTIME_DIR: folder })).toBe('');
    expect(sessionBusAddress({ XDG_RUNTIME_DIR: folder, DBUS_SESSION_BUS_ADDRESS: 'unix:x' })).toBe(
      'unix:x',
    );
  });
});

it('follows a service, and hears its signals, through restarts of both', async () => {
  const testBus = await startTestBus();
  const bus = connectToBus(testBus.address);
  const owners: string[] = [];
  const heard: string[] = [];
  bus.followService(ECHO.service, (owner) => owners.push(owner && 'there'));
  bus.onSignal({ interface: ECHO.interface, member: 'Said', about: 'yes' }, (text: string) =>
    heard.push(text),
  );
  await vi.waitFor(() => expect(owners).toEqual(['']));

  const startEcho = async () => {
    const echo = defineInterface({
      name: ECHO.interface,
      signals: { Said: { args: { text: 's' } } },
    });
    const program = await testBus.offer(ECHO.service, { [ECHO.path]: [echo] });
    echo.emit.Said?.('no');
    echo.emit.Said?.('yes');
    return program;
  };
  const first = await startEcho();
  await vi.waitFor(() => expect([owners, heard]).toEqual([['', 'there'], ['yes']]));
  await first.close();
  await vi.waitFor(() => expect(owners).toEqual(['', 'there', '']));

  await startEcho();
  await vi.waitFor(() => expect(owners).toHaveLength(4));
  await testBus.restart();
  await vi.waitFor(() => expect(owners).toEqual(['', 'there', '', 'there', '']));
  await expect(bus.call(ECHO, 'Say')).rejects.toThrow();

  await vi.waitUntil(() => bus.isThere(), { timeout: 10_000 });
  await startEcho();
  await vi.waitFor(() => expect(owners).toHaveLength(6));
  await vi.waitFor(() => expect(heard).toEqual(['yes', 'yes', 'yes']));
  bus.close();
  await testBus.stop();
}, 15_000);
