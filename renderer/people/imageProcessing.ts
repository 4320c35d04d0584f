import i18next from 'i18next';
import { formatFileSize } from '../core/helpers';
import { logger } from '../core/log';
import { type Size, toJpeg } from './toJpeg';

/** In pixels, of the longer side. */
const MAX_DIMENSION = 2048;
const JPEG_QUALITY = 0.75;

export type ProcessedImage =
  | {
      success: true;
      blob: Blob;
      /** The same picture as an address. */
      dataUrl: string;
      /** In bytes. */
      size: number;
      fileName: string;
    }
  | {
      success: false;
      /** For the person. */
      error: string;
      errorCode: 'PROCESSING_ERROR' | 'OUT_OF_MEMORY' | 'FILE_NOT_FOUND';
    };

export type ProcessedFile = { success: true; file: File } | { success: false; error: string };

/** Makes any picture a JPEG small enough to send. */
export class ImageProcessing {
  private static readonly instance = new ImageProcessing();

  static getInstance(): ImageProcessing {
    return ImageProcessing.instance;
  }

  async processImageForUpload(source: File | string, fileName: string): Promise<ProcessedImage> {
    logger.general.log(`[ImageProcessing] Procesando imagen: ${fileName}`);
    const startedAt = performance.now();
    try {
      const image = await this.loadImage(source);
      const { naturalWidth, naturalHeight } = image;
      const size = this.calculateNewDimensions(naturalWidth, naturalHeight, MAX_DIMENSION);
      const blob = await toJpeg(size, JPEG_QUALITY, (context) =>
        context.drawImage(image, 0, 0, size.width, size.height),
      );
      const newName = `${fileName.replace(/\.[^/.]+$/, '')}.jpg`;
      logger.general.log(
        `[ImageProcessing] ${Math.round(performance.now() - startedAt)} ms: ${fileName} → ${newName},`,
        `${naturalWidth}x${naturalHeight} → ${size.width}x${size.height},`,
        `${formatFileSize(blob.size)}, calidad ${JPEG_QUALITY * 100}`,
      );
      const dataUrl = await toDataUrl(blob);
      return { success: true, blob, dataUrl, size: blob.size, fileName: newName };
    } catch (error) {
      logger.general.error('[ImageProcessing] Error procesando imagen:', error);
      return explainFailure(error instanceof Error ? error.message : 'Error desconocido');
    }
  }

  async processFileForUpload(file: File): Promise<ProcessedFile> {
    const result = await this.processImageForUpload(file, file.name);
    if (!result.success) return { success: false, error: result.error };
    const { blob, fileName } = result;
    return { success: true, file: new File([blob], fileName, { type: 'image/jpeg' }) };
  }

  async processMultipleImages(
    images: { source: File | string; fileName: string }[],
  ): Promise<(ProcessedImage & { originalFileName: string })[]> {
    logger.general.log(`[ImageProcessing] Procesando ${images.length} imágenes`);
    const results = await Promise.all(
      images.map(async ({ source, fileName }) => ({
        ...(await this.processImageForUpload(source, fileName)),
        originalFileName: fileName,
      })),
    );
    const successes = results.filter(({ success }) => success).length;
    logger.general.log(`[ImageProcessing] ${successes} de ${images.length} imágenes procesadas`);
    return results;
  }

  /** Keeps the proportions. What fits already stays as it is. */
  calculateNewDimensions(width: number, height: number, max: number): Size {
    if (width <= max && height <= max) return { width, height };
    const ratio = width / height;
    // Even the thinnest strip is a pixel thick.
    if (width > height) return { width: max, height: Math.max(1, Math.round(max / ratio)) };
    return { width: Math.max(1, Math.round(max * ratio)), height: max };
  }

  formatFileSize(bytes: number): string {
    return formatFileSize(bytes);
  }

  /** Rejects when it is no picture that can be read. */
  async loadImage(source: File | string): Promise<HTMLImageElement> {
    const isFile = source instanceof File;
    const address = isFile ? URL.createObjectURL(source) : source;
    const image = new Image();
    // Without it, a picture of the service could be seen but not be drawn into another one.
    image.crossOrigin = 'anonymous';
    image.src = address;
    try {
      await image.decode();
      return image;
    } catch {
      throw new Error(`No se pudo cargar la imagen: ${isFile ? source.name : source}`);
    } finally {
      if (isFile) URL.revokeObjectURL(address);
    }
  }
}

export const imageProcessing = ImageProcessing.getInstance();

function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

function explainFailure(message: string): ProcessedImage {
  if (/memory|OOM/.test(message)) {
    const error = i18next.t('images.errors.tooLarge');
    return { success: false, error, errorCode: 'OUT_OF_MEMORY' };
  }
  if (/not found|ENOENT/.test(message)) {
    const error = i18next.t('images.errors.fileMissing');
    return { success: false, error, errorCode: 'FILE_NOT_FOUND' };
  }
  const error = message
    ? `Error al procesar: ${message}`
    : i18next.t('images.errors.processFailed');
  return { success: false, error, errorCode: 'PROCESSING_ERROR' };
}
