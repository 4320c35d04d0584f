export { type Capture, createCapture } from './capture';
