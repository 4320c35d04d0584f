export { PHRASE_COUNT, phraseIn } from './phrases';
export { play } from './play';
export { recordingOf } from './recordings';
