import type { ResourceKey } from 'i18next';

/** Sections and keys, as i18next takes them. */
export type Catalogue = Extract<ResourceKey, object>;

/** What the UI speaks until told otherwise, and where the texts come from that a language lacks. */
export const DEFAULT_LANGUAGE = 'es';

const files = import.meta.glob<Catalogue>(
  '../../../locales/{es,en,fr,de,it,pl,ko,pt,ar,ru,zh,ja,ro}.json',
  { import: 'default' },
);

/** One for each language of the UI. A catalogue is only fetched when a window needs it. */
export const catalogueLoaders: Record<string, () => Promise<Catalogue>> = Object.fromEntries(
  Object.entries(files).map(([path, load]) => [codeOf(path), load]),
);

export function hasCatalogue(code: string): boolean {
  return Object.hasOwn(catalogueLoaders, code);
}

function codeOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1, -'.json'.length);
}
