const CHUNK_MS = 100;
const DEFAULT_TYPE = 'audio/webm';
const TYPES = ['audio/webm;codecs=opus', DEFAULT_TYPE, 'audio/mp4', 'audio/ogg;codecs=opus'];

/** The best form in which this engine records sound. */
export function chooseRecordingType(): string {
  return TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? DEFAULT_TYPE;
}

/** Begins at once. `audioChunks` grows until the recorder has stopped, at the latest when the microphone goes. */
export function startRecorder(stream: MediaStream, options: MediaRecorderOptions) {
  const mediaRecorder = new MediaRecorder(stream, options);
  const audioChunks: Blob[] = [];
  mediaRecorder.ondataavailable = ({ data }) => {
    if (data.size > 0) audioChunks.push(data);
  };
  const stop = () => mediaRecorder.state !== 'inactive' && mediaRecorder.stop();
  // By itself it often goes on without a sound.
  for (const track of stream.getTracks()) track.onended = stop;
  mediaRecorder.start(CHUNK_MS);
  return { mediaRecorder, audioChunks };
}

/** Resolves after the last chunk. */
export async function stopRecorder(mediaRecorder: MediaRecorder): Promise<void> {
  // It has stopped when the microphone went.
  if (mediaRecorder.state === 'inactive') return;
  await new Promise((resolve) => {
    mediaRecorder.onstop = resolve;
    mediaRecorder.stop();
  });
}
