export { OurBackgroundProcessor } from './OurBackgroundProcessor';
export { OurBackgroundTransformer } from './OurBackgroundTransformer';
export { loadVision } from './personFinder';
