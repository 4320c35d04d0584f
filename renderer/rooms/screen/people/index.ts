export { PeoplePanel, type PeoplePanelProps } from './PeoplePanel';
export { type PermissionEvent, parsePermissionEvent } from './roomEvents';
export { type MeetingPeople, useMeetingPeople } from './useMeetingPeople';
