import { expect, it, onTestFinished } from 'vitest';
import x11, { type XClient } from 'x11';
import { connectToDisplay } from './connection';
import { startVirtualDisplay } from './virtualDisplay';

it('learns the names anew from each server', async () => {
  const open = async () => {
    const display = await startVirtualDisplay();
    onTestFinished(() => display.close());
    return display.name;
  };
  const [first, second] = [await open(), await open()];
  // Another program was there before, with many names of its own.
  await fillWithNames(second, 1000);
  const numbers = [];
  for (const display of [first, second]) {
    const x = await connectToDisplay(display);
    numbers.push(x.atoms._TAVIO_TIME);
    x.close();
  }
  expect(numbers[0]).toBeLessThan(1000);
  expect(numbers[1]).toBeGreaterThan(1000);
});

async function fillWithNames(display: string, count: number): Promise<void> {
  const client = await new Promise<XClient>((resolve) => {
    x11.createClient({ display, shm: false }, (_error, opened) => resolve(opened.client));
  });
  const names = Array.from({ length: count }, (_, index) => `NAME_${index}`);
  await Promise.all(
    names.map(
      (name) =>
        new Promise<void>((resolve) => {
          client.InternAtom(false, name, () => {
            resolve();
            return true;
          });
        }),
    ),
  );
  client.terminate();
}
