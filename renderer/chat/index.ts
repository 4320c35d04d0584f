export { forgetRecentEmojis } from './helpers';
export { ChatScreen } from './screen';
