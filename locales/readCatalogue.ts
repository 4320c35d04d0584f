import { readFileSync } from 'node:fs';

export function catalogueFile(code: string): URL {
  return new URL(`./${code}.json`, import.meta.url);
}

/** A catalogue's texts by their dotted paths, plural suffix included. */
export function readCatalogue(code: string): Map<string, string> {
  const texts = new Map<string, string>();
  const walk = (node: unknown, path: string) => {
    if (typeof node === 'string') texts.set(path, node);
    else if (node === null || typeof node !== 'object' || Array.isArray(node)) {
      throw new Error(`${path} holds something other than a text`);
    } else {
      for (const [name, child] of Object.entries(node)) {
        walk(child, path ? `${path}.${name}` : name);
      }
    }
  };
  try {
    walk(JSON.parse(readFileSync(catalogueFile(code), 'utf8')), '');
  } catch (error) {
    throw new Error(`locales/${code}.json can't be read: ${error}`, { cause: error });
  }
  return texts;
}
