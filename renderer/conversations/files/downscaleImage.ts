import i18next from 'i18next';

/** Makes a picture a JPEG that is not wider than `maxWidth`. Its height alone is never bounded. */
export async function downscaleImage(
  picture: File,
  maxWidth = 2048,
  quality = 0.75,
): Promise<{ file: File; uri: string }> {
  const image = await createImageBitmap(picture).catch(() => {
    throw new Error(i18next.t('images.errors.loadFailed'));
  });
  const { width, height } = boundWidth(image, maxWidth);
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.drawImage(image, 0, 0, width, height);
  image.close();
  const content = await canvas.convertToBlob({ type: 'image/jpeg', quality }).catch(() => {
    throw new Error('Error al procesar imagen');
  });
  const file = new File([content], picture.name, { type: 'image/jpeg' });
  return { file, uri: URL.createObjectURL(file) };
}

export function boundWidth(size: { width: number; height: number }, maxWidth: number) {
  const { width, height } = size;
  if (width <= maxWidth) return { width, height };
  return { width: maxWidth, height: Math.round((height * maxWidth) / width) };
}
