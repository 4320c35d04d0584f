export type { CallRooms } from './callRooms';
export { addDirectCallRequests } from './directCallRequests';
export {
  type CallTimes,
  createDirectCalls,
  type DirectCall,
  type DirectCalls,
} from './directCalls';
export { addCallHistoryRequests } from './history';
