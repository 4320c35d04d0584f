export * from './channels';
export * from './members';
export * from './records';
export * from './settings';
export * from './storedRows';
export * from './urlTemplate';
export * from './wire';
