import { type Answer, bytes } from './answers';

/** A page for the person's own browser. The content is HTML. */
export function showPage(title: string, content: string[]): Answer {
  const page = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { display: grid; align-content: center; justify-content: center; min-height: 100vh; margin: 0; }
  body > * { box-sizing: border-box; width: 320px; }
  form { display: grid; gap: 12px; }
  label { display: grid; gap: 4px; }
  input, button { font: inherit; padding: 8px 12px; }
</style>
<h1>${title}</h1>
${content.join('\n')}`;
  return bytes(Buffer.from(page), 'text/html; charset=utf-8');
}
