export { ChatHeader, type ChatHeaderProps } from './ChatHeader';
export { RepliedMessagePreview } from './RepliedMessagePreview';
export { SelectionBar, type SelectionBarProps } from './SelectionBar';
