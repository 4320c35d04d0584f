export * from '../core/meetings';
