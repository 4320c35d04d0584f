import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { startService } from './service';

/** This file lies in a folder of the checkout, as source and as bundle. */
const CHECKOUT = fileURLToPath(new URL('..', import.meta.url));
const USAGE = 'npm run service -- --port N --data DIR [--empty]';

const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    data: { type: 'string' },
    empty: { type: 'boolean', default: false },
  },
});
if (!/^\d+$/.test(values.port ?? '') || !values.data) {
  console.error(`Usage: ${USAGE}`);
  process.exit(2);
}

const service = await startService({
  checkout: CHECKOUT,
  port: Number(values.port),
  dataFolder: resolve(values.data),
  sampleWorld: !values.empty,
});
for (const signal of ['SIGTERM', 'SIGINT'] as const) {
  process.once(signal, async () => {
    await service.stop();
    process.exit(0);
  });
}
console.log(`service ready ${service.origin}`);
