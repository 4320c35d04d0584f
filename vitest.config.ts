import { defineConfig } from 'vitest/config';

/** A busy computer takes seconds for what is done at once on an idle one. */
const patient = { testTimeout: 30_000, hookTimeout: 30_000 };

/** Newer versions of Node.js bring a storage of their own, which hides that of the test page. */
const noStorageOfNode = ['--no-experimental-webstorage'].filter((option) =>
  process.allowedNodeEnvironmentFlags.has(option),
);

/** Tests lie beside their files; those of a page run with a document, all others in plain Node.js. */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...patient,
          name: 'node',
          environment: 'node',
          include: ['{bridge,shell,main,service,scripts,locales}/**/*.test.ts'],
        },
      },
      {
        test: {
          ...patient,
          name: 'pages',
          environment: 'happy-dom',
          execArgv: noStorageOfNode,
          include: ['renderer/**/*.test.{ts,tsx}'],
        },
      },
      {
        test: {
          name: 'application',
          environment: 'node',
          execArgv: noStorageOfNode,
          include: ['tests/**/*.test.ts'],
          globalSetup: 'tests/build.ts',
          // Each file starts applications of its own, which want several processors each.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
