export { GuestJoinForm } from './GuestJoinForm';
export { OpenChooser } from './OpenChooser';
