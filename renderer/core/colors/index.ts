export { isDarkColor, speakerColor } from './speakerColor';
