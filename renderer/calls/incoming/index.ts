export { IncomingCallHandler } from './IncomingCallHandler';
