export { drawLandscape, type Landscape } from './landscape';
export { drawMap } from './map';
export { drawPortrait, type Face } from './portrait';
