export { addContactCalls } from './contacts';
export { addGroupCalls, toWireGroup, toWireMember } from './groups';
export { addPeopleCalls, createPeople, type People } from './people';
export { addPictureCalls, createPictures, type Pictures } from './pictures';
