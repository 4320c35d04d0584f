// @ts-check
import { setUp } from './setup.mjs';

setUp({ virtualDesktop: false, packing: true });

const { tsImport } = await import('tsx/esm/api');
await tsImport('./package/main.ts', import.meta.url);
