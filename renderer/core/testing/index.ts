export { fakeService, type Reply } from './fakeService';
export { makeToken } from './makeToken';
export { render } from './render';
export { signInAs } from './signInAs';
