export { CallSetupModal, type CallSetupModalProps } from './CallSetupModal';
export { ConversationCallButtons } from './ConversationCallButtons';
export { GroupCallSetupModal } from './GroupCallSetupModal';
