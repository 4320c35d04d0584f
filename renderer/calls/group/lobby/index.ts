export { IncomingGroupCall } from './IncomingGroupCall';
export { StartingGroupCall } from './StartingGroupCall';
export { WaitingForGroupCall } from './WaitingForGroupCall';
