export { CallSetupModal, type CallSetupModalProps } from './CallSetupModal';
export { sayThatCallsAreMissing } from './sayThatCallsAreMissing';
