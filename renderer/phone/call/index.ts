export { CallAPhonePanel } from './CallAPhonePanel';
