export type { CallRooms } from './callRooms';
export { type Calls, createCalls } from './calls';
export { type Device, deviceOf } from './device';
export type { DirectCalls } from './directCalls';
export { addCallRequests } from './requests';
export { type CallTimes, createTimers } from './timers';
export { webmSeconds } from './webmSeconds';
