import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { parseAst } from 'vite';
import { expect, it } from 'vitest';
import { readCatalogue } from './readCatalogue';

const spanish = readCatalogue('es');
const pages = fileURLToPath(new URL('../renderer/', import.meta.url));

it('finds every text that the pages name, with the Spanish text as its default', () => {
  const faults = readdirSync(pages, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.(test|d)\.tsx?$/.test(file))
    .flatMap((file) =>
      faultsIn(readFileSync(pages + file, 'utf8')).map((fault) => `renderer/${file}:${fault}`),
    );
  expect(faults.join('\n')).toBe('');
});

it('sees unknown keys and other defaults in each way of asking for a text', () => {
  const code = [
    "t('common.save');",
    "t('common.saved');",
    "i18next.t('common.save', 'Guardar');",
    "t('common.save', 'Grabar');",
    "t('time.now', { defaultValue: 'ya' });",
    "t('sidebar.unreadChats', { count, defaultValue_one: '{{count}} chat' });",
    "t('sidebar.unreadChats', { count, defaultValue_other: '{{count}} chats sin leer' });",
    "t(muted ? 'call.unmute' : 'call.muted');",
    `t(\`actas.list.states.\${state}\`);`,
    `t(\`actas.states.\${state}\`);`,
    'const text = <Trans i18nKey="legal.accept" components={{ enlace: <a /> }} />;',
    'const text = <Trans i18nKey={\'legal.acceptTerms\'} defaults="Acepto" />;',
  ].join('\n');
  expect(faultsIn(code)).toEqual([
    '2: there is no text common.saved',
    '4: common.save is "Guardar", not "Grabar"',
    '5: time.now is "ahora", not "ya"',
    '6: sidebar.unreadChats_one is "{{count}} chat sin leer", not "{{count}} chat"',
    '8: there is no text call.muted',
    '10: there is no text actas.states.…',
    '11: there is no text legal.accept',
    '12: legal.acceptTerms is "Acepto las <enlace>Condiciones del servicio</enlace>", not "Acepto"',
  ]);
});

interface Node {
  type: string;
  start: number;
  [field: string]: unknown;
}

/** One line for each fault, which begins with the line's number. */
function faultsIn(code: string): string[] {
  const faults: string[] = [];
  const report = (node: Node, fault: string) =>
    faults.push(`${code.slice(0, node.start).split('\n').length}: ${fault}`);

  const checkText = (keys: Node | undefined, defaults: [suffix: string, text: Node][]) => {
    for (const { key, isPrefix } of keysOf(keys)) {
      const known = isPrefix
        ? [...spanish.keys()].some((path) => path.startsWith(key))
        : spanish.has(key) || spanish.has(`${key}_other`);
      if (!known) report(keys as Node, `there is no text ${key}${isPrefix ? '…' : ''}`);
      if (!known || isPrefix) continue;
      for (const [suffix, { value }] of defaults) {
        const path = spanish.has(key + suffix) ? key + suffix : `${key}_other`;
        const text = spanish.get(path);
        if (typeof value === 'string' && value !== text) {
          report(keys as Node, `${path} is "${text}", not "${value}"`);
        }
      }
    }
  };

  for (const node of nodesIn(parseAst(code, { lang: 'tsx' }))) {
    if (node.type === 'CallExpression' && calledName(node.callee as Node) === 't') {
      const [keys, ...options] = node.arguments as Node[];
      checkText(keys, options.flatMap(defaultsIn));
    }
    if (node.type === 'JSXOpeningElement' && (node.name as Node).name === 'Trans') {
      const defaults = attribute(node, 'defaults');
      checkText(attribute(node, 'i18nKey'), defaults ? [['', defaults]] : []);
    }
  }
  return faults;
}

function* nodesIn(tree: unknown): Generator<Node> {
  if (tree === null || typeof tree !== 'object') return;
  if ('type' in tree) yield tree as Node;
  for (const child of Object.values(tree)) yield* nodesIn(child);
}

function calledName(callee: Node): unknown {
  return callee.type === 'MemberExpression' ? (callee.property as Node).name : callee.name;
}

/** The keys that an expression can name; a key with a part that is only known later is a prefix. */
function keysOf(node: Node | undefined): { key: string; isPrefix: boolean }[] {
  if (typeof node?.value === 'string') return [{ key: node.value, isPrefix: false }];
  if (node?.type === 'ConditionalExpression') {
    return [...keysOf(node.consequent as Node), ...keysOf(node.alternate as Node)];
  }
  if (node?.type === 'TemplateLiteral') {
    const [first, ...rest] = node.quasis as { value: { cooked: string } }[];
    return first?.value.cooked ? [{ key: first.value.cooked, isPrefix: rest.length > 0 }] : [];
  }
  return [];
}

/** Default texts stand beside the key, or in the options, there also one for each plural form. */
function defaultsIn(option: Node): [suffix: string, text: Node][] {
  if (option.type !== 'ObjectExpression') return [['', option]];
  return (option.properties as Node[]).flatMap(({ key, value }) => {
    const match = /^defaultValue(_\w+)?$/.exec(String((key as Node | undefined)?.name));
    return match ? [[match[1] ?? '', value as Node] as [string, Node]] : [];
  });
}

function attribute(element: Node, name: string): Node | undefined {
  const found = (element.attributes as Node[]).find((node) => (node.name as Node)?.name === name);
  const value = found?.value as Node | undefined;
  return value?.type === 'JSXExpressionContainer' ? (value.expression as Node) : value;
}
