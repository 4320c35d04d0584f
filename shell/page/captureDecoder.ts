import { CAPTURE_PACKET } from '../capture/protocol';
import type { CaptureNews } from './media';

interface CaptureOrder {
  /** Where the decoded pictures go: the track of the page. */
  writable: WritableStream<VideoFrame>;
  address: string;
}

/** Runs in a Worker, so that a busy page doesn't hold up the pictures of its captured screen. */
export function runCaptureDecoder(): void {
  self.onmessage = ({ data }: MessageEvent<CaptureOrder>) => decode(data);
}

function decode({ writable, address }: CaptureOrder): void {
  const tell = (news: CaptureNews) => self.postMessage(news);
  const track = writable.getWriter();
  const socket = new WebSocket(address);
  socket.binaryType = 'arraybuffer';
  let decoder: VideoDecoder | null = null;
  let hasPicture = false;

  function begin(config: Uint8Array): void {
    if (decoder && decoder.state !== 'closed') decoder.close();
    decoder = new VideoDecoder({
      output(picture) {
        track.write(picture).then(
          () => {
            if (!hasPicture) tell('first-picture');
            hasPicture = true;
          },
          () => {
            // The page has stopped the track, so nobody needs the source any more.
            picture.close();
            socket.close();
          },
        );
      },
      error: () => socket.close(),
    });
    decoder.configure({
      codec: `avc1.${toHex(config.subarray(1, 4))}`,
      description: config,
      optimizeForLatency: true,
    });
  }

  socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
    const packet = new Uint8Array(data);
    const content = packet.subarray(1);
    if (packet[0] === CAPTURE_PACKET.config) {
      begin(content);
    } else if (decoder?.state === 'configured') {
      decoder.decode(
        new EncodedVideoChunk({
          type: packet[0] === CAPTURE_PACKET.key ? 'key' : 'delta',
          timestamp: performance.now() * 1000,
          data: content,
        }),
      );
    }
  };
  // Closing the stream ends the track, which is how the page learns that the window is gone.
  socket.onclose = () => {
    track.close().catch(() => {});
    tell('ended');
    self.close();
  };
}

function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
