export { GroupCreation } from './GroupCreation';
export { GroupDetails } from './GroupDetails';
export { useGroupPeople } from './useMembersWithCache';
