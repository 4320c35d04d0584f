import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { fakePower, fakeService, render } from '../../core/testing';
import { CallWindow } from './CallWindow';
import { MeetingWindow } from './MeetingWindow';

const LINES = { calls: callSocketService, messages: messagingSocketService };
const power = fakePower();
const opened: string[] = [];

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  fakeService();
  for (const [name, line] of Object.entries(LINES)) {
    vi.spyOn(line, 'connect').mockResolvedValue(undefined as never);
    vi.spyOn(line, 'forceReconnect').mockImplementation(
      async () => void opened.push(name) as never,
    );
  }
  const never = () => () => {};
  vi.stubGlobal('desktopApi', {
    callWindow: { getData: async () => null, onCallWindowClosed: never },
    meetingWindow: { getData: async () => null, onWindowClosed: never },
    system: power.system,
  });
});

afterEach(() => {
  opened.length = 0;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  ['a call', CallWindow, ['calls', 'messages']],
  ['a meeting', MeetingWindow, ['messages']],
])(
  'has the lines of the window of %s opened anew when they are dead, and no others',
  async (_name, Window, lines) => {
    const page = await render(<Window />);
    power.wakeUp();
    await vi.waitFor(() => expect(opened).toEqual(lines));
    await page.unmount();
    expect(power.countListeners()).toBe(0);
  },
);
