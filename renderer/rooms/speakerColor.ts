export * from '../core/colors';
