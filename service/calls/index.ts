export { addDirectCallRequests } from './directCallRequests';
export {
  type CallTimes,
  createDirectCalls,
  type DirectCall,
  type DirectCalls,
} from './directCalls';
export { createFakeRooms } from './fakeRooms';
export { addCallHistoryRequests } from './history';
export type { MediaRooms } from './mediaRooms';
