import { TrackSource, TrackType } from '@livekit/protocol';
import { createTrack, type Participant, type Room } from './room';

const FILE_HEADER_BYTES = 32;
const PICTURE_HEADER_BYTES = 12;
const PICTURE_MS = 100;
/** The clock of pictures has 90 ticks in a millisecond. */
const PICTURE_TICKS = PICTURE_MS * 90;
const MAX_PIECE_BYTES = 1100;
/** What stands before each piece of a picture tells whether it is the first. */
const [FIRST_PIECE, NEXT_PIECE] = [Buffer.from([0x10]), Buffer.from([0x00])];
/** Below the numbers that clients and recorded voices have. */
let nextSource = -1;

/**
 * Shows a film over and over as what somebody's camera sees. It is an IVF file with VP8, ten pictures
 * a second, of which only the first one is whole: each other needs the one before.
 */
export function showFilm(room: Room, participant: Participant, film: Buffer): void {
  const pictures = readPictures(film);
  const size = { width: film.readUInt16LE(12), height: film.readUInt16LE(14) };
  let next = 0;
  const camera = createTrack(
    { type: TrackType.VIDEO, source: TrackSource.CAMERA, name: 'camera', ...size },
    () => {
      next = 0;
    },
  );
  participant.tracks.set(camera.info.sid, camera);

  const source = nextSource--;
  let sequenceNumber = 0;
  let timestamp = 0;
  const timer = setInterval(() => {
    const picture = pictures[next] ?? Buffer.alloc(0);
    next = (next + 1) % pictures.length;
    timestamp += PICTURE_TICKS;
    if (camera.receivers.size === 0) return;
    for (let at = 0; at < picture.length; at += MAX_PIECE_BYTES) {
      const piece = picture.subarray(at, at + MAX_PIECE_BYTES);
      const payload = Buffer.concat([at === 0 ? FIRST_PIECE : NEXT_PIECE, piece]);
      const marker = at + MAX_PIECE_BYTES >= picture.length;
      camera.send({ source, sequenceNumber: sequenceNumber++, timestamp, marker, payload });
    }
  }, PICTURE_MS);

  const unwatch = room.watch({
    changed() {
      if (room.participants.get(participant.identity) === participant) return;
      clearInterval(timer);
      unwatch();
    },
  });
}

function readPictures(film: Buffer): Buffer[] {
  const pictures: Buffer[] = [];
  for (let at = FILE_HEADER_BYTES; at < film.length; ) {
    const start = at + PICTURE_HEADER_BYTES;
    at = start + film.readUInt32LE(at);
    pictures.push(film.subarray(start, at));
  }
  return pictures;
}
