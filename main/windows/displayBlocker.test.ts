import { expect, it } from 'vitest';
import { createFakeShell } from '../../shell/fakeShell';
import { registerDisplayBlocker } from './displayBlocker';

it('keeps the display awake for as long as a window asks for it', async () => {
  const shell = createFakeShell();
  registerDisplayBlocker(shell);
  const running = () => [1, 2, 3, 4].filter((id) => shell.power.isDisplayBlockerStarted(id));
  const [call, meeting] = [shell.windows.create(), shell.windows.create()];
  const ask = (window: typeof call, on: unknown) =>
    shell.ask(window, 'pantalla-despierta', on as boolean);

  expect([await ask(call, true), await ask(call, true)]).toEqual([true, true]);
  expect(running()).toEqual([1]);
  expect(await ask(call, 'false')).toBe(false);
  expect(running()).toEqual([1]);
  expect(await ask(call, false)).toBe(false);
  expect(running()).toEqual([]);

  await ask(call, true);
  await ask(meeting, true);
  expect(await ask(meeting, false)).toBe(true);
  expect(running()).toEqual([2]);
  await call.close();
  expect(running()).toEqual([]);

  await ask(meeting, true);
  await meeting.load();
  expect(running()).toEqual([]);
});
