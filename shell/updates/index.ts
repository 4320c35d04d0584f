export type { Fetch } from './download';
export { versionFolder } from './installation';
export { PLATFORM, type Release, releaseFile, signRelease } from './release';
export { createUpdateClient } from './updateClient';
