export { latestOnly } from './latestOnly';
export { whileWanted } from './whileWanted';
