import { readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect } from 'vitest';

/** Which files hold what they should not. The engine writes texts in either of two ways. */
export function findTraces(folder: string, wanted: Record<string, string | Buffer>): string[] {
  const forms = Object.entries(wanted).flatMap(([name, value]) =>
    typeof value === 'string'
      ? (['utf8', 'utf16le'] as const).map((code) => ({ name, bytes: Buffer.from(value, code) }))
      : [{ name, bytes: value }],
  );
  const files = filesIn(folder);
  expect(files.length).toBeGreaterThan(10);
  return files.flatMap((file) => {
    const content = orGone(() => readFileSync(file), Buffer.alloc(0));
    const found = forms.filter(({ bytes }) => content.includes(bytes));
    return found.map(({ name }) => `${relative(folder, file)}: ${name}`);
  });
}

function filesIn(folder: string): string[] {
  return orGone(() => readdirSync(folder, { withFileTypes: true }), []).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return filesIn(path);
    return entry.isFile() ? [path] : [];
  });
}

/** The engine removes files while they are searched. */
function orGone<Value>(read: () => Value, otherwise: Value): Value {
  try {
    return read();
  } catch {
    return otherwise;
  }
}
