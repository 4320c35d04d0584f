import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type * as Images from '../renderer/people/imageProcessing';
import { findEngine } from '../shell/engine';
import { ownFolders } from './tavio';

const folder = mkdtempSync(join(tmpdir(), 'tavio-pictures-'));

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('../renderer/people/imageProcessing.ts', import.meta.url))],
    bundle: true,
    format: 'iife',
    globalName: 'images',
    write: false,
  });
  browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    env: { ...process.env, ...ownFolders(folder) },
    args: process.geteuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  page = await browser.newPage();
  await page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
});

afterAll(async () => {
  await browser?.close();
  rmSync(folder, { recursive: true, force: true });
});

declare const images: typeof Images;

it.each([
  [4000, 3000, 2048, 1536],
  [3000, 4000, 1536, 2048],
  [3000, 3000, 2048, 2048],
  [1000, 800, 1000, 800],
  [5000, 1, 2048, 1],
])('makes %d × %d pixels a picture of %d × %d', async (...sizes) => {
  const result = await page.evaluate(async ([width, height]) => {
    const drawing = new OffscreenCanvas(width, height);
    drawing.getContext('2d');
    const png = await drawing.convertToBlob();
    const picked = new File([png], 'scan.PDF.png', { type: png.type });
    const answer = await images.imageProcessing.processFileForUpload(picked);
    if (!answer.success) throw new Error(answer.error);
    const { name, type } = answer.file;
    const picture = await createImageBitmap(answer.file);
    const context = new OffscreenCanvas(1, 1).getContext('2d');
    context?.drawImage(picture, 0, 0);
    const color = [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
    return { name, type, width: picture.width, height: picture.height, color };
  }, sizes);
  const white = [255, 255, 255, 255];
  const [, , width, height] = sizes;
  expect(result).toEqual({
    name: 'scan.PDF.jpg',
    type: 'image/jpeg',
    width,
    height,
    color: white,
  });
});

it('says what is no picture', async () => {
  const answer = await page.evaluate(() =>
    images.imageProcessing.processImageForUpload(new File(['hello'], 'cat.png'), 'cat.png'),
  );
  expect(answer).toEqual({
    success: false,
    error: 'Error al procesar: No se pudo cargar la imagen: cat.png',
    errorCode: 'PROCESSING_ERROR',
  });
});
