export { GroupCreation } from './GroupCreation';
export { GroupDetails } from './GroupDetails';
