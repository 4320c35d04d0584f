import { SETTINGS_META_NAME } from '../../../bridge';

/** Tells the page where its service is. Takes effect for what is imported afterwards. */
export function pointPageAt(apiOrigin: string): void {
  const meta = document.createElement('meta');
  meta.name = SETTINGS_META_NAME;
  meta.content = JSON.stringify({ apiOrigin, identityProvider: {}, sites: {} });
  document.head.append(meta);
}
