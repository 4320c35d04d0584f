import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { findCheckout } from './checkout';
import { startService } from './service';

const USAGE =
  'npm run service -- --port N --data DIR [--empty] [--releases DIR] [--guest-page DIR]';

const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    data: { type: 'string' },
    empty: { type: 'boolean', default: false },
    releases: { type: 'string' },
    'guest-page': { type: 'string' },
  },
});
if (!/^\d+$/.test(values.port ?? '') || !values.data) {
  console.error(`Usage: ${USAGE}`);
  process.exit(2);
}

const builtPage = join(findCheckout(), 'dist');
const guestPage =
  values['guest-page'] ?? (existsSync(join(builtPage, 'guest.html')) ? builtPage : undefined);

const service = await startService({
  port: Number(values.port),
  dataFolder: resolve(values.data),
  sampleWorld: !values.empty,
  releasesFolder: values.releases && resolve(values.releases),
  guestPageFolder: guestPage && resolve(guestPage),
});
for (const signal of ['SIGTERM', 'SIGINT'] as const) {
  process.once(signal, async () => {
    await service.close();
    process.exit(0);
  });
}
console.log(`service ready ${service.origin}`);
