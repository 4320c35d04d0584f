import { PassThrough } from 'node:stream';
import { expect, it, vi } from 'vitest';
import { connectDevTools } from './devTools';

it('matches answers and events to commands and pages, however the pipe cuts them', async () => {
  const [output, input] = [new PassThrough(), new PassThrough()];
  let written = '';
  output.on('data', (part) => {
    written += part;
  });
  const devTools = connectDevTools(output, input);
  const page = devTools.session('page-1');
  const heard: unknown[] = [];
  devTools.on('Page.frameNavigated', () => heard.push('wrong page'));
  const remove = page.on('Page.frameNavigated', ({ frame }) => heard.push(frame.url));

  const version = devTools.send('Browser.getVersion');
  const refused = page.send('Page.enable');
  await vi.waitFor(() => {
    const commands = written.split('\0').slice(0, -1);
    expect(commands.map((text) => JSON.parse(text))).toEqual([
      { id: 1, method: 'Browser.getVersion' },
      { id: 2, method: 'Page.enable', sessionId: 'page-1' },
    ]);
  });

  const event = { method: 'Page.frameNavigated', params: { frame: { url: 'ñandú' } } };
  const messages = [
    { id: 2, error: { message: 'Not now' } },
    { ...event, sessionId: 'page-1' },
    { id: 1, result: { userAgent: 'Engine/1' } },
  ];
  for (const byte of Buffer.from(
    messages.map((message) => `${JSON.stringify(message)}\0`).join(''),
  )) {
    input.write(Buffer.of(byte));
  }
  await expect(refused).rejects.toThrow('Page.enable: Not now');
  expect(await version).toEqual({ userAgent: 'Engine/1' });
  expect(heard).toEqual(['ñandú']);
  remove();

  // A page that has gone is forgotten, and no other one.
  const [gone, stays] = [devTools.session('page-2'), devTools.session('page-20')];
  for (const session of [gone, stays]) session.on('Page.loadEventFired', () => heard.push(session));
  const detached = { method: 'Target.detachedFromTarget', params: { sessionId: 'page-2' } };
  const loaded = ['page-2', 'page-20'].map((sessionId) => ({
    method: 'Page.loadEventFired',
    sessionId,
  }));
  for (const message of [detached, ...loaded]) input.write(`${JSON.stringify(message)}\0`);
  await vi.waitFor(() => expect(heard).toEqual(['ñandú', stays]));

  const unanswered = page.send('Page.reload');
  input.destroy();
  await expect(unanswered).rejects.toThrow('The engine has ended');
  await expect(page.send('Page.reload')).rejects.toThrow('The engine has ended');
});
