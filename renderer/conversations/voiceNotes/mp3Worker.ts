import { encodeMp3, type Sound } from './encodeMp3';

addEventListener('message', ({ data }: MessageEvent<Sound>) => postMessage(encodeMp3(data)));
