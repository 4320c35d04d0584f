import { connect, createServer, type Socket } from 'node:net';

/** How a network treats who is on it. The last one takes everything and answers nothing. */
export type LineState = 'open' | 'cut' | 'deaf';

/** One computer's own way to the service. */
export async function openLine(serviceOrigin: string) {
  const { port } = new URL(serviceOrigin);
  const ends = new Set<Socket>();
  let state: LineState = 'open';

  const server = createServer((near) => {
    const far = connect(Number(port), '127.0.0.1');
    /** Whatever was said on a deaf line stays unheard, also after it. */
    let isHeard = state === 'open';
    const pass = (from: Socket, to: Socket) => {
      ends.add(from);
      from.on('data', (bytes) => {
        isHeard &&= state === 'open';
        if (isHeard) to.write(bytes);
      });
      from.on('error', () => {});
      from.on('close', () => {
        ends.delete(from);
        to.destroy();
      });
    };
    pass(near, far);
    pass(far, near);
    if (state === 'cut') near.destroy();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = server.address();

  const hangUp = () => {
    for (const end of ends) end.destroy();
  };
  return {
    origin: `https://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}`,
    set(next: LineState): void {
      state = next;
      // A network that comes back knows nothing of the connections of before.
      if (next !== 'deaf') hangUp();
    },
    close(): void {
      server.close();
      hangUp();
    },
  };
}
