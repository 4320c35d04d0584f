export { CallerIdVerification, type CallerIdVerificationProps } from './CallerIdVerification';
