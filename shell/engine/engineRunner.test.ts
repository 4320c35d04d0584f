import { expect, it, vi } from 'vitest';
import type { NativeWindow, WindowSystem } from '../x11';
import type { DevTools } from './devTools';
import type { EngineProcess } from './engineProcess';
import { createEngineRunner } from './engineRunner';
import { EngineWindow } from './engineWindow';
import { EngineForbidden } from './prohibition';

const ADDRESS = 'http://tavio.localhost/index.html?window=1';

/** An engine whose window is open on the display. */
async function openWindow() {
  const page = { targetId: 'page', type: 'page', url: ADDRESS, attached: true };
  const listeners = new Map<string, (value: object) => void>();
  const session = () => ({
    on: () => () => {},
    async send(name: string) {
      if (name === 'Target.attachToTarget') throw new Error('Not allowed');
      if (name === 'Target.getTargets') return { targetInfos: [page] };
      if (name === 'Target.setAutoAttach') {
        listeners.get('Target.attachedToTarget')?.({ sessionId: 'own', targetInfo: page });
      }
      return { result: {} };
    },
  });
  const devTools = {
    ...session(),
    session,
    on: (name: string, listener: () => void) => {
      listeners.set(name, listener);
      return () => {};
    },
  } as unknown as DevTools;

  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  const launch = vi.fn(async () => ({ devTools, ended }) as EngineProcess);
  const onCantStart = vi.fn();
  const native = { id: 7, on: () => () => {} } as unknown as NativeWindow;
  const windows = new Map<number, EngineWindow>();
  const runner = createEngineRunner({
    windowSystem: { display: ':9', expectWindow: async () => native } as unknown as WindowSystem,
    windows,
    productName: '',
    scriptFor: () => '',
    async launch(first) {
      first.onSpawn(1);
      return launch();
    },
    onCantStart,
  });
  const options = { width: 1, height: 1, show: true, canRefuseClose: true };
  const window = new EngineWindow({ id: 1, options, open: runner.open, receive() {} });
  windows.set(1, window);
  window.load().catch(() => {});
  await vi.waitFor(() => expect(window.displayId).toBe(7));
  return {
    launch,
    onCantStart,
    end,
    takePageAway() {
      page.attached = false;
      listeners.get('Target.detachedFromTarget')?.({ sessionId: 'own' });
    },
  };
}

it('says so when an administrator forbids the windows that are open', async () => {
  const { onCantStart, takePageAway } = await openWindow();
  takePageAway();
  await vi.waitFor(() => expect(onCantStart).toHaveBeenCalledOnce());
  expect(onCantStart.mock.lastCall?.[0].message).toContain('"DeveloperToolsAvailability"');
});

it('says so when an administrator forbids the engine that is to bring the windows back', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { launch, onCantStart, end } = await openWindow();
  const prohibition = new EngineForbidden('Not here', 'RemoteDebuggingAllowed');
  launch.mockRejectedValue(prohibition);
  end();
  await vi.waitFor(() => expect(onCantStart.mock.calls).toEqual([[prohibition]]));
  // Another try would only fail again.
  expect(launch).toHaveBeenCalledTimes(2);
});
