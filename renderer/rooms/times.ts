export * from '../core/times';
