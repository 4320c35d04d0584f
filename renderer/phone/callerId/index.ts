export { CallerIdVerification } from './CallerIdVerification';
