export { fakeMicrophone } from './fakeMicrophone';
export { fakeService, type Reply } from './fakeService';
export { keepInFront } from './keepInFront';
export { makeToken } from './makeToken';
export { type OpenedScreen, openScreen, PATIENCE } from './openScreen';
export { render } from './render';
export { renderHook } from './renderHook';
export { signInAs } from './signInAs';
export { typeInto } from './typeInto';
