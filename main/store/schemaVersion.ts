import { randomInt } from 'node:crypto';
import { migrations as releasedMigrations } from './migrations';
import type { Migration } from './migrations/migration';
import type { Connection } from './store';

/** Brings the schema to the newest version, or fails with the last version that worked. */
export function migrate(
  connection: Connection,
  migrations: readonly Migration[] = releasedMigrations,
): void {
  const current = getCurrentVersion(connection);
  const target = migrations.length;
  console.log(`📦 [DatabaseManager] Versión actual: ${current}, Versión objetivo: ${target}`);
  if (current === target) {
    console.log('📦 [DatabaseManager] Base de datos actualizada');
    return;
  }
  if (current > target) {
    throw new Error(`⚠️ Versión de BD (${current}) es mayor que versión de la app (${target}).`);
  }
  for (const migration of migrations.slice(current)) apply(connection, migration);
  console.log(`✅ [DatabaseManager] Todas las migraciones completadas. Versión actual: ${target}`);
}

/** A new database gets a number of its own, by which the pages know that it holds nothing yet. */
export function createVersionTable(connection: Connection): void {
  const isNew = connection.transaction(() => {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS schema_version (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        version INTEGER NOT NULL DEFAULT 0,
        updated_at INTEGER NOT NULL
      )
    `);
    const { changes } = connection
      .prepare('INSERT OR IGNORE INTO schema_version (id, version, updated_at) VALUES (1, 0, ?)')
      .run(Date.now());
    if (changes > 0) connection.pragma(`user_version = ${randomInt(1, 2 ** 31)}`);
    return changes > 0;
  })();
  console.log(
    isNew
      ? '📦 [DatabaseManager] BD nueva creada, versión 0'
      : '📦 [DatabaseManager] Tabla schema_version ya existe',
  );
}

export function getCurrentVersion(connection: Connection): number {
  return connection
    .prepare('SELECT version FROM schema_version WHERE id = 1')
    .pluck()
    .get() as number;
}

function apply(connection: Connection, { version, name, up }: Migration): void {
  console.log(`📦 [DatabaseManager] Ejecutando migración ${version}: ${name}`);
  try {
    connection.transaction(() => {
      up(connection);
      updateVersion(connection, version);
    })();
  } catch (error) {
    console.error(`❌ [DatabaseManager] Migración ${version} falló:`, error);
    throw new Error(`Migración ${version} (${name}) falló: ${error}`, { cause: error });
  }
  console.log(`✅ [DatabaseManager] Migración ${version} completada`);
}

function updateVersion(connection: Connection, version: number): void {
  connection
    .prepare('UPDATE schema_version SET version = ?, updated_at = ? WHERE id = 1')
    .run(version, Date.now());
}
