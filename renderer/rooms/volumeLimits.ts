export * from '../core/volumes';
