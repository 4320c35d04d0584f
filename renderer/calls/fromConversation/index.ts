export { CallSetupModal, type CallSetupModalProps } from './CallSetupModal';
export { GroupCallSetupModal, type GroupCallSetupModalProps } from './GroupCallSetupModal';
export { sayThatCallsAreMissing } from './sayThatCallsAreMissing';
