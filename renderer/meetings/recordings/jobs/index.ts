export * from './actasJob';
export * from './checkActasLanguages';
export * from './jobsApi';
