import { defineConfig } from 'vitest/config';

/** What takes too long for every day: `npx vitest run --config tests/trials.config.ts` */
export default defineConfig({
  test: {
    include: ['tests/**/*.trial.ts'],
    globalSetup: 'tests/build.ts',
    fileParallelism: false,
    testTimeout: 180_000,
    hookTimeout: 120_000,
  },
});
