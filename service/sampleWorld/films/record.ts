/**
 * Films the sample people who take calls, with ffmpeg:
 *
 *     npx tsx service/sampleWorld/films/record.ts
 *
 * Each film is a few seconds of VP8 that end as they began. The service only reads them.
 */
import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { drawPortrait } from '../../drawing';
import { SAMPLE_PEOPLE } from '../people';

const PICTURES_PER_SECOND = 10;
const SECONDS = 4;
/** The mouth in each tenth of a second: a sentence, and a smile. */
const MOUTH = [0, 4, 8, 3, 7, 9, 2, 6, 8, 4, 0, 5, 9, 6, 2, 7, 8, 3, 6, 9, 5, 2, 7, 4, 8, 3, 1];
const BLINK = [31, 32];

for (const { username, face, isOnline } of SAMPLE_PEOPLE) {
  if (!isOnline) continue;
  const pictures = Array.from({ length: PICTURES_PER_SECOND * SECONDS }, (_, position) =>
    drawPortrait(face, {
      mouth: (MOUTH[position] ?? 0) / 10,
      isBlinking: BLINK.includes(position),
    }),
  );
  // Nobody sits quite still.
  const turn = `2*PI*t/${SECONDS}`;
  const sway = `crop=304:304:8+6*sin(${turn}):8+3*sin(2*${turn})`;
  const file = fileURLToPath(new URL(`${username}.ivf`, import.meta.url));
  const settings = [
    ['-loglevel', 'error', '-bitexact', '-y'],
    ['-f', 'image2pipe', '-framerate', `${PICTURES_PER_SECOND}`, '-i', '-', '-vf', sway],
    ['-c:v', 'libvpx', '-b:v', '160k', '-g', '999', '-auto-alt-ref', '0', file],
  ];
  execFileSync('ffmpeg', settings.flat(), { input: Buffer.concat(pictures) });
}
