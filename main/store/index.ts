export { finishWipes } from './accountWipe';
export { type DatabaseChannelNeeds, type DatabaseShell, registerDatabase } from './channels';
export { DatabaseManager, type DatabaseNeeds } from './databaseManager';
