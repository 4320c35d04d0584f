export interface Size {
  width: number;
  height: number;
}

/** Rejects where the computer can't draw or encode the picture. */
export async function toJpeg(
  { width, height }: Size,
  quality: number,
  draw: (context: CanvasRenderingContext2D) => void,
): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No se pudo obtener contexto 2D del canvas');
  // The format knows no transparency and would show it as black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  draw(context);
  const blob = await new Promise<Blob | null>((resolve) => {
    canvas.toBlob(resolve, 'image/jpeg', quality);
  });
  if (!blob) throw new Error('Error convirtiendo canvas a Blob');
  return blob;
}
