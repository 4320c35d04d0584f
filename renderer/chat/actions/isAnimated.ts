const MOVING_TYPES = ['image/gif', 'image/webp'];

/** Whether a picture moves. Drawn anew, only its first moment would be left. */
export async function isAnimated(picture: File): Promise<boolean> {
  if (!MOVING_TYPES.includes(picture.type)) return false;
  const decoder = new ImageDecoder({ data: picture.stream(), type: picture.type });
  try {
    // Before all of it has been read, it has as many pictures as have come.
    await decoder.completed;
    return (decoder.tracks.selectedTrack?.frameCount ?? 0) > 1;
  } catch {
    return false;
  } finally {
    decoder.close();
  }
}
