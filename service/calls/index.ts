export type { CallRooms } from './callRooms';
export { type Calls, createCalls } from './calls';
export { addCallRequests } from './requests';
export { type CallTimes, createTimers } from './timers';
export { webmSeconds } from './webmSeconds';
