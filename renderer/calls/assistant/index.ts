export { AiCallPanel } from './AiCallPanel';
