import type { Migration } from './migration';

/** What the person has chosen for good on this computer, and must not lie open. */
export const choices: Migration = {
  version: 25,
  name: 'create_choices',
  up(connection) {
    connection.exec('CREATE TABLE choices (name TEXT PRIMARY KEY, value TEXT NOT NULL)');
    console.log('✅ [Migration 25] Lo que la persona ha elegido tiene su tabla');
  },
};
