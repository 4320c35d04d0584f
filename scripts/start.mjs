// @ts-check
import { setUp } from './setup.mjs';

const hasDisplay = Boolean(process.env.DISPLAY) && process.env.TAVIO_HEADLESS !== '1';
setUp({ virtualDesktop: process.platform === 'linux' && !hasDisplay });

// Only now are the packages there that can run TypeScript.
const { tsImport } = await import('tsx/esm/api');
await tsImport('./launch.ts', import.meta.url);
