export { PeoplePanel } from './PeoplePanel';
export { useMeetingPeople } from './useMeetingPeople';
