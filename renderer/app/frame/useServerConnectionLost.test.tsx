import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { render } from '../../core/testing';
import { LocalDataStore } from '../startup';
import { useServerConnectionLost } from './useServerConnectionLost';

type Listener = () => void;

const connected = { calls: true, messages: true };
const listeners = new Map<string, Listener>();
let page: Awaited<ReturnType<typeof render>>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  Object.assign(connected, { calls: true, messages: true });
  for (const [name, socket] of [
    ['calls', callSocketService],
    ['messages', messagingSocketService],
  ] as const) {
    vi.spyOn(socket, 'isConnected').mockImplementation(() => connected[name]);
    vi.spyOn(socket, 'on').mockImplementation((event: string, listener: unknown) => {
      listeners.set(`${name} ${event}`, listener as Listener);
    });
    vi.spyOn(socket, 'off').mockImplementation((event: string) => {
      listeners.delete(`${name} ${event}`);
    });
  }
});

afterEach(async () => {
  await page.unmount();
  expect(listeners.size).toBe(0);
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function Frame() {
  return useServerConnectionLost() ? 'lost' : 'fine';
}

const open = async () => {
  page = await render(<Frame />);
};
const state = () => page.container.textContent;
const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms));
const change = (socket: keyof typeof connected, isConnected: boolean) =>
  act(async () => {
    connected[socket] = isConnected;
    listeners.get(`${socket} ${isConnected ? 'connect' : 'disconnect'}`)?.();
  });

it('stays calm about a break that is soon over', async () => {
  await open();
  await change('messages', false);
  await pass(5000);
  await change('messages', true);
  await pass(10_000);
  expect(state()).toBe('fine');
});

it('tells of a longer one, until both connections are back', async () => {
  await open();
  await change('messages', false);
  await pass(3000);
  await change('calls', false);
  await pass(2999);
  expect(state()).toBe('fine');
  await pass(1);
  expect(state()).toBe('lost');
  await change('calls', true);
  expect(state()).toBe('lost');
  await change('messages', true);
  expect(state()).toBe('fine');
});

it('waits for the first connection just as long', async () => {
  connected.calls = false;
  await open();
  await pass(5999);
  expect(state()).toBe('fine');
  await pass(1);
  expect(state()).toBe('lost');
});

it('blames no service while the data of this computer are shut', async () => {
  connected.calls = false;
  LocalDataStore.setState({ phase: 'shut' });
  await open();
  await pass(10_000);
  expect(state()).toBe('fine');
  await act(async () => LocalDataStore.setState({ phase: 'open' }));
  await pass(5999);
  expect(state()).toBe('fine');
  await pass(1);
  expect(state()).toBe('lost');
});
