export { CallAPhonePanel, type CallAPhonePanelProps } from './CallAPhonePanel';
