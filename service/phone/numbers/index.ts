export { createPhoneNumbers, type PhoneNumbers } from './phoneNumbers';
export { addPhoneNumberRequests } from './requests';
