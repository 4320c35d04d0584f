import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { connectToBus, type MessageBus } from './messageBus';
import { QUIT_PATH, serveQuitAction } from './quitAction';
import { startTestBus, type TestBus } from './testBus';

let testBus: TestBus;
let application: MessageBus;
let desktop: MessageBus;
beforeAll(async () => {
  testBus = await startTestBus();
  [application, desktop] = [connectToBus(testBus.address), connectToBus(testBus.address)];
  await application.isThere();
});
afterAll(async () => {
  for (const bus of [application, desktop]) bus.close();
  await testBus.stop();
});

it("ends the application by the desktop's own quit, and by nothing else", async () => {
  const quit = vi.fn();
  serveQuitAction(application, quit);
  const actions = {
    service: application.ownName(),
    path: QUIT_PATH,
    interface: 'org.gtk.Actions',
  };
  await vi.waitFor(async () => {
    expect(await desktop.call(actions, 'DescribeAll')).toEqual({ quit: [true, '', []] });
  });
  await desktop.call(actions, 'Activate', 'sava{sv}', 'about', [], []);
  expect(quit).not.toHaveBeenCalled();
  await desktop.call(actions, 'Activate', 'sava{sv}', 'quit', [], []);
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
});
