export { MyNumbersList } from './MyNumbersList';
export { NumberSettings } from './NumberSettings';
