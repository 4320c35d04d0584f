export * from './lobby';
export * from './screen';
