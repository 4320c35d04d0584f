// @ts-check
import { setUp } from './setup.mjs';

setUp({ virtualDesktop: process.platform === 'linux' });

const { tsImport } = await import('tsx/esm/api');
await tsImport('./bench/index.ts', import.meta.url);
