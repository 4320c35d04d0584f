export { addPhoneNumberRequests, createPhoneNumbers } from './numbers';
