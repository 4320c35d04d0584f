import { WebSocketServer } from 'ws';
import type { DesktopApi } from '../../bridge';
import { startTestService } from '../../service/testing';
import { startTavio } from '../../tests/tavio';
import { type Figure, median } from './figure';
import { residentMegabytes } from './residentMegabytes';

const SMALL_REQUESTS = 2000;
/** The page's clock is coarser than one request. */
const REQUESTS_AT_A_TIME = 50;
const FILE_BYTES = 50 * 1024 * 1024;
const FILE_READS = 5;

/** What a page waits for the main process, and what that process weighs. */
export async function measureBridge(): Promise<Figure[]> {
  const service = await startTestService();
  const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  echo.on('connection', (socket) => {
    socket.on('message', (data, isBinary) => socket.send(data, { binary: isBinary }));
  });
  const tavio = await startTavio({ apiOrigin: service.origin });
  try {
    const page = await tavio.page();
    await page.waitForLoadState();
    const memoryMb = residentMegabytes(tavio.process.pid ?? 0);

    // The page may only connect to Tavio's own origin; the echo is a stranger.
    const protocol = await page.context().newCDPSession(page);
    await protocol.send('Page.setBypassCSP', { enabled: true });
    // The window's own reload: one from outside would be taken for a close.
    const reloaded = page.waitForEvent('load');
    await page.evaluate(() => void (window as unknown as Window).desktopApi.windowAction('reload'));
    await reloaded;
    const { port } = echo.address() as { port: number };
    const small = await page.evaluate(measureSmallRequests, {
      port,
      blocks: SMALL_REQUESTS / REQUESTS_AT_A_TIME,
      size: REQUESTS_AT_A_TIME,
    });
    const fileMs = await page.evaluate(measureFile, { bytes: FILE_BYTES, count: FILE_READS });

    const smallMs = median(small.bridge);
    const echoMs = median(small.echo);
    const readMs = median(fileMs);
    return [
      {
        name: 'small request there and back',
        value: smallMs,
        baseline: echoMs,
        unit: 'ms',
        limit: 'at most 1.5 times a bare echo',
        isKept: smallMs <= 1.5 * echoMs,
      },
      {
        name: '50 MiB file read into a page',
        value: readMs,
        unit: 'ms',
        limit: 'within 1000 ms',
        isKept: readMs <= 1000,
      },
      {
        name: 'memory of the main process',
        value: memoryMb,
        unit: 'MB',
        limit: 'at most 120 MB after the start',
        isKept: memoryMb <= 120,
      },
    ];
  } finally {
    await tavio.quit();
    echo.close();
    await service.close();
  }
}

type Window = globalThis.Window & { desktopApi: DesktopApi };

/** Runs in the page. Both take turns, so that what slows the machine slows both. */
async function measureSmallRequests(run: { port: number; blocks: number; size: number }) {
  const { desktopApi } = window as unknown as Window;
  const socket = new WebSocket(`ws://127.0.0.1:${run.port}`);
  await new Promise((resolve) => socket.addEventListener('open', resolve, { once: true }));
  const requests = [
    () => desktopApi.updater.getVersion(),
    async () => {
      const answer = new Promise((resolve) =>
        socket.addEventListener('message', resolve, { once: true }),
      );
      socket.send('{"kind":"request","id":1,"channel":"updater:get-version","args":[]}');
      await answer;
    },
  ];
  const times: number[][] = [[], []];
  for (let block = 0; block < run.blocks; block += 1) {
    for (const [index, request] of requests.entries()) {
      const start = performance.now();
      for (let count = 0; count < run.size; count += 1) await request();
      times[index]?.push((performance.now() - start) / run.size);
    }
  }
  const [bridge = [], echo = []] = times;
  return { bridge, echo };
}

/** Runs in the page. */
async function measureFile({ bytes, count }: { bytes: number; count: number }) {
  const { desktopApi } = window as unknown as Window;
  await desktopApi.db.openForUser('measured');
  const buffer = new Uint8Array(bytes).map((_byte, index) => index % 251);
  const saved = await desktopApi.saveMediaFile({
    cuenta: 'measured',
    fileId: 'measured',
    fileName: 'film.mp4',
    buffer,
  });
  if (!saved.success) throw new Error(`The file was not saved: ${saved.error}`);
  const times: number[] = [];
  for (let round = 0; round < count; round += 1) {
    const start = performance.now();
    const read = await desktopApi.readMediaFile(saved.filePath);
    if (!read.success || read.buffer.length !== bytes)
      throw new Error('The file came back changed');
    times.push(performance.now() - start);
  }
  return times;
}
