import { readdirSync } from 'node:fs';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { DesktopApi } from '../bridge';
import type { PageReport, ShellWindow, WindowEvents, WindowOptions } from '../shell/desktopShell';
import { connectToDisplay } from '../shell/x11';
import { startTestEngine, type TestEngine } from './testEngine';

/** In the pages, where the functions given to `inPage` run. */
declare const desktopApi: DesktopApi;
declare const ticks: number;
declare const atFirstScript: string;

const PAGES = {
  'index.html': `<!doctype html><html><head><title>Page</title><script src="first.js"></script></head>
    <body><input id="field"><a href="https://example.test/plain">a</a>
    <a href="https://example.test/window" target="_blank">b</a></body></html>`,
  'first.js': `var atFirstScript = typeof desktopApi, ticks = 0; setInterval(() => { ticks += 1; }, 10);`,
};

let engine: TestEngine;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  engine = await startTestEngine(PAGES);
  engine.ipc.handle('aparato:nombre', () => 'box');
});

afterAll(() => engine.close());

interface OpenedWindow {
  window: ShellWindow;
  /** The events that have come, in order. */
  events: (keyof WindowEvents)[];
}

async function open(
  options: Partial<WindowOptions> = {},
  query?: Record<string, string>,
): Promise<OpenedWindow> {
  const window = engine.windows.create({ width: 500, height: 400, show: true, ...options });
  const events: (keyof WindowEvents)[] = [];
  for (const name of ['start-loading', 'show', 'hide', 'close', 'closed'] as const) {
    window.on(name, () => events.push(name));
  }
  await window.load(query);
  return { window, events };
}

it('gives the page its bridge before the first script, and no other way out', async () => {
  const reports: PageReport[] = [];
  const removeListener = engine.ipc.onPageReport((_window, report) => reports.push(report));
  const { window } = await open({ title: 'Llamada' }, { callWindow: 'true' });
  const led: string[] = [];
  window.on('navigate', ({ address }) => led.push(`away ${address}`));
  window.on('new-window', (address) => led.push(`window ${address}`));

  const seen = await engine.inPage(window, async () => {
    const name = await desktopApi.nombreDelAparato();
    for (const link of document.querySelectorAll('a')) link.click();
    globalThis.open('https://example.test/opened');
    location.href = 'mailto:ana@example.test';
    setTimeout(() => {
      throw new TypeError('nobody catches this');
    });
    return {
      atFirstScript,
      name,
      title: document.title,
      agent: navigator.userAgent.split(' ').at(-1),
      search: location.search,
      size: [innerWidth, innerHeight],
      own: Object.keys(globalThis).filter((key) => /desktop|setup|secret|socket/i.test(key)),
    };
  });
  expect(seen).toEqual({
    atFirstScript: 'object',
    name: 'box',
    title: 'Llamada',
    agent: 'Tavio/1.2.3',
    search: `?callWindow=true&window=${window.id}`,
    size: [500, 400],
    own: ['desktopApi'],
  });
  await vi.waitFor(() => expect(reports).toHaveLength(1));
  expect(reports[0]).toMatchObject({ name: 'TypeError', message: 'nobody catches this' });
  expect(led).toEqual([
    'away https://example.test/plain',
    'window https://example.test/window',
    'window https://example.test/opened',
    'away mailto:ana@example.test',
  ]);
  expect(await engine.inPage(window, () => location.host)).toBe('tavio.localhost');
  removeListener();
  await window.close();
});

it('keeps the connection to itself, whatever the page does to the platform', async () => {
  const { window } = await open();
  const caught = await engine.inPage(window, async () => {
    const found: string[] = [];
    const look = (place: string, self?: unknown) => {
      const { event } = globalThis as { event?: Event };
      if (self instanceof WebSocket || event?.target instanceof WebSocket) found.push(place);
    };
    const spyOn = (owner: object, name: string) => {
      const original = Object.getOwnPropertyDescriptor(owner, name);
      const wrap = (method?: (...args: unknown[]) => unknown) =>
        method &&
        function (this: unknown, ...args: unknown[]) {
          look(name, this);
          return method.apply(this, args);
        };
      const spied = original?.get
        ? { get: wrap(original.get) as () => unknown, set: wrap(original.set) }
        : { value: wrap(original?.value) };
      Object.defineProperty(owner, name, spied);
    };
    for (const name of ['send', 'close', 'readyState', 'binaryType'])
      spyOn(WebSocket.prototype, name);
    spyOn(EventTarget.prototype, 'addEventListener');
    spyOn(MessageEvent.prototype, 'data');
    spyOn(JSON, 'parse');
    spyOn(Map.prototype, 'get');

    await desktopApi.nombreDelAparato();
    look('after an answer');
    await desktopApi.getFileSize('x').catch(() => look('after a failure'));
    return found;
  });
  expect(caught).toEqual([]);
  await window.close();
});

it('hides a window that refuses to close, while its page lives on', async () => {
  const { window, events } = await open({ canRefuseClose: true });
  let isQuitting = false;
  window.on('close', (request) => {
    if (isQuitting) return;
    request.refuse();
    window.hide();
  });
  await engine.inPage(window, () => {
    desktopApi.localTranslationWindow.onToggleMute(() => {
      document.title = 'muted';
    });
  });

  // As the button of the window's frame does.
  await engine.command(window, 'Page.close');
  await vi.waitFor(() => expect(events).toEqual(['start-loading', 'close', 'hide']));
  expect(window.isVisible()).toBe(false);
  const before = await engine.inPage(window, () => ticks);
  window.send('toggle-mute');
  const isAlive = async () => {
    const page = await engine.inPage(window, () => ({ title: document.title, ticks }));
    expect(page.title).toBe('muted');
    expect(page.ticks).toBeGreaterThan(before + 20);
  };
  await vi.waitFor(isAlive, 5000);

  // A click on a notice of the page brings the window back.
  await engine.inPage(window, () => {
    const notice = new Notification('Reunión', { body: 'Empieza a las 10:00' });
    notice.onclick = () => {
      document.title = 'clicked';
    };
  });
  await vi.waitFor(() => expect(engine.desktop.notifications).toHaveLength(1));
  engine.desktop.notifications[0]?.fire('click');
  await vi.waitFor(async () => {
    const page = await engine.inPage(window, () => [document.title, document.visibilityState]);
    expect([...page, window.isVisible()]).toEqual(['clicked', 'visible', true]);
  }, 5000);

  window.reload();
  await vi.waitFor(() => expect(events.filter((name) => name === 'start-loading')).toHaveLength(2));
  // The notice outlasts its page, and is none of the next one's.
  await vi.waitFor(async () => {
    expect(await engine.inPage(window, () => document.title)).toBe('Page');
  }, 5000);
  await engine.inPage(window, () => {
    const notice = new Notification('Otra reunión');
    let clicks = 0;
    notice.onclick = () => {
      clicks += 1;
    };
    notice.onclose = () => {
      document.title = `${clicks} clicks`;
    };
  });
  await vi.waitFor(() => expect(engine.desktop.notifications).toHaveLength(2));
  engine.desktop.notifications[0]?.fire('click');
  engine.desktop.notifications[1]?.fire('close');
  await vi.waitFor(async () => {
    expect(await engine.inPage(window, () => document.title)).toBe('0 clicks');
  }, 5000);

  isQuitting = true;
  await window.close();
  expect(events.slice(-2)).toEqual(['close', 'closed']);
});

it('has its size also where the desktop is the first to show it', async () => {
  const { window } = await open({ show: false });
  window.minimize();
  await vi.waitFor(() => expect(window.isMinimized()).toBe(true), 5000);
  // As the panel does when somebody presses the window there.
  const x = await connectToDisplay(engine.windowSystem.display);
  const id = engine.nativeWindowId(window) ?? 0;
  x.client.SendClientMessage(x.root, id, x.atoms._NET_ACTIVE_WINDOW, 32, [2, 0, 0]);
  const size = () => engine.inPage(window, () => [innerWidth, innerHeight]);
  await vi.waitFor(async () => expect(await size()).toEqual([500, 400]), 5000);
  x.close();
  await window.close();
});

it('counts no page as looked at behind a locked screen, also one that loads there', async () => {
  const { window } = await open();
  const look = () => engine.inPage(window, () => [document.title, document.hasFocus()]);
  const listen = () =>
    engine.inPage(window, () => {
      document.title = 'listens';
      for (const name of ['blur', 'focus']) {
        addEventListener(name, () => {
          document.title = name;
        });
      }
    });
  await vi.waitFor(async () => expect(await look()).toEqual(['Page', true]), 5000);
  await listen();
  engine.setLocked(true);
  await vi.waitFor(async () => expect(await look()).toEqual(['blur', false]), 5000);

  window.reload();
  await vi.waitFor(async () => expect(await look()).toEqual(['Page', false]), 5000);
  await listen();
  engine.setLocked(false);
  await vi.waitFor(async () => expect(await look()).toEqual(['focus', true]), 5000);
  await window.close();
});

it('shares the local storage between windows, and clears only that', async () => {
  const { window: main } = await open();
  const { window: other } = await open();
  await engine.inPage(main, () => {
    localStorage.setItem('theme', 'dark');
    addEventListener('storage', ({ key }) => {
      document.title = `changed ${key}`;
    });
  });
  expect(await engine.inPage(other, () => localStorage.getItem('theme'))).toBe('dark');
  await engine.inPage(other, async () => {
    localStorage.setItem('language', 'es');
    await cookieStore.set('kept', 'yes');
  });
  await vi.waitFor(async () => {
    expect(await engine.inPage(main, () => document.title)).toBe('changed language');
  });
  await engine.system.clearLocalStorage();
  const left = await engine.inPage(other, () => [localStorage.length, document.cookie]);
  expect(left).toEqual([0, 'kept=yes']);
  await Promise.all([main.close(), other.close()]);
});

it('puts text on the clipboard', async () => {
  const { window } = await open();
  await engine.system.writeClipboard('una "cita"\ny otra');
  // A window that has just opened may not listen to keys yet.
  await vi.waitFor(async () => {
    await engine.inPage(window, () => {
      const field = document.getElementById('field') as HTMLInputElement;
      field.value = '';
      field.focus();
    });
    const paste = { type: 'keyDown', commands: ['paste'] };
    await engine.command(window, 'Input.dispatchKeyEvent', paste);
    const pasted = await engine.inPage(
      window,
      () => (document.getElementById('field') as HTMLInputElement).value,
    );
    expect(pasted).toBe('una "cita" y otra');
  }, 5000);
  await window.close();
});

it('takes the keys of a browser away, also where an open menu keeps them to itself', async () => {
  const { window } = await open();
  const goOn = await engine.inPage(window, () => {
    document.body.addEventListener('keydown', (event) => event.stopPropagation());
    const press = (key: string) =>
      new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true });
    return ['+', 'p', 'c'].map((key) => document.body.dispatchEvent(press(key)));
  });
  expect(goOn).toEqual([false, false, true]);
  await window.close();
});

it('gives a window that is never shown a microphone', async () => {
  const x = await connectToDisplay(engine.windowSystem.display);
  const { window } = await open({ show: false }, { participantWindow: '1' });
  const voice = await engine.inPage(window, async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const chosen = devices.findLast(({ kind }) => kind === 'audioinput');
    const stream = await navigator.mediaDevices.getUserMedia({
      audio: { deviceId: { exact: chosen?.deviceId ?? '' } },
    });
    const [track] = stream.getAudioTracks();
    return { isChosen: track?.label === chosen?.label, state: track?.readyState };
  });
  expect(voice).toEqual({ isChosen: true, state: 'live' });
  expect(window.isVisible()).toBe(false);
  const onScreen = await x.readNumbers(x.root, '_NET_CLIENT_LIST_STACKING');
  expect(onScreen).not.toContain(engine.nativeWindowId(window));
  x.close();
  await window.close();
});

it('gives the page a live picture of the chosen window, and nothing without a choice', async () => {
  const { window } = await open();
  const { window: shared } = await open({ title: 'Presentación' });
  await engine.inPage(shared, () => {
    document.documentElement.style.background = 'rgb(0, 128, 0)';
    setInterval(() => {
      document.body.textContent = String(performance.now()); // an X window at rest sends no pictures
    }, 50);
  });
  const sources = await engine.capture.sources({ width: 32, height: 20, icons: false });
  let chosen = sources.find(({ name }) => name === 'Presentación') ?? null;
  engine.capture.setRequestHandler(async () => {
    const granted = chosen;
    chosen = null;
    return granted;
  });

  const seen = await engine.inPage(window, async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true });
    const [track] = stream.getVideoTracks();
    const video = Object.assign(document.createElement('video'), {
      srcObject: stream,
      muted: true,
    });
    await video.play();
    const picture = new OffscreenCanvas(video.videoWidth, video.videoHeight).getContext('2d');
    picture?.drawImage(video, 0, 0);
    const [red = 0, green = 0, blue = 0] = picture?.getImageData(250, 300, 1, 1).data ?? [];
    track?.addEventListener('ended', () => {
      document.title = 'ended';
    });
    const again = await navigator.mediaDevices.getDisplayMedia().catch(({ name }) => name);
    const size = [video.videoWidth, video.videoHeight];
    return { label: track?.label, size, isGreen: green > 100 && red + blue < 40, again };
  });
  expect(seen).toEqual({
    label: 'Presentación',
    size: [500, 400],
    isGreen: true,
    again: 'NotAllowedError',
  });
  await shared.close();
  await vi.waitFor(async () => {
    expect(await engine.inPage(window, () => document.title)).toBe('ended');
  }, 5000);

  engine.permissions.setRequestRule(() => false);
  const refused = await engine.inPage(window, () =>
    navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }) => name),
  );
  engine.permissions.setRequestRule(() => true);
  expect(refused).toBe('NotAllowedError');
  await window.close();
});

it('loads a page that crashed again', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const { window, events } = await open();
  await expect(engine.command(window, 'Page.crash')).rejects.toThrow('crashed');
  await vi.waitFor(() => expect(events).toEqual(['start-loading', 'start-loading']));
  await vi.waitFor(async () => {
    expect(await engine.inPage(window, () => desktopApi.nombreDelAparato())).toBe('box');
  }, 5000);
  await window.close();
});

it('opens its windows again after the engine ended by itself, each as it was', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const [seen, hidden] = await Promise.all([
    open({}, { role: 'call' }),
    open({ canRefuseClose: true, show: false }),
  ]);
  const allClosed = vi.fn();
  const removeListener = engine.onWindowAllClosed(allClosed);
  // The second end comes soon after the first, when there is a pause.
  for (let crashes = 1; crashes <= 2; crashes += 1) {
    await engine.crash();
    await vi.waitFor(async () => {
      for (const { window, events } of [seen, hidden]) {
        expect(events.filter((name) => name === 'start-loading').length).toBeGreaterThan(crashes);
        expect(await engine.inPage(window, () => desktopApi.nombreDelAparato())).toBe('box');
      }
    }, 20_000);
  }
  expect(new URL(seen.window.address()).searchParams.get('role')).toBe('call');
  await vi.waitFor(() => expect(seen.window.isVisible()).toBe(true), 5000);
  expect(hidden.window.isVisible()).toBe(false);
  expect(allClosed).not.toHaveBeenCalled();
  expect(logged.mock.calls.join()).toContain('The engine ended by itself');
  logged.mockRestore();
  // Its memory holds what people write.
  const files = readdirSync(process.env.XDG_CONFIG_HOME ?? '', { recursive: true });
  expect(files.filter((name) => String(name).endsWith('.dmp'))).toEqual([]);

  // With its last window it ends for good, and starts again for the next one.
  await Promise.all([seen.window.close(), hidden.window.close()]);
  await vi.waitFor(() => expect(allClosed).toHaveBeenCalledOnce(), 5000);
  removeListener();
  const { window } = await open();
  expect(await engine.inPage(window, () => desktopApi.nombreDelAparato())).toBe('box');
  await window.close();
});
