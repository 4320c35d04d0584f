export { DatabaseManager, type DatabaseNeeds } from './databaseManager';
export { cleanAccountId } from './keyFile';
export { isAllowedStatement } from './rawStatements';
