import { buildWhatIsStale } from '../scripts/build';

/** Whoever starts the whole application tries what the checkout says now, not the last build. */
export default buildWhatIsStale;
