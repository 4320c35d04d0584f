export { addPhoneNumberRequests, createPhoneNumbers } from './numbers';
export { createPhone } from './phone';
