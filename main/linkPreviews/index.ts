export { registerLinkPreviews } from './linkPreviews';
