export { urlTemplate } from '../../bridge';
export { elCensor } from './elCensor';
