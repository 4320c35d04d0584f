import { urlTemplate } from '../../bridge';
import { elCensor, elCensorDeCampo } from './elCensor';

const MAX_DEPTH = 12;

/** Whatever stands under one of these was written by a person or tells who somebody is. */
const CONTENT_KEYS = [
  'text',
  'message_text',
  'body',
  'content',
  'transcript',
  'transcription',
  'original_text',
  'translated_text',
  'caption',
  'preview',
  'conversation_name',
  'group_name',
  'display_name',
  'username',
  'email',
  'phone',
  'latitude',
  'longitude',
  'lat',
  'lng',
  'filename',
  'file_name',
  'original_name',
  'originalname',
  'title',
  'description',
  'password',
  'passcode',
  'secret',
].join('|');
const CONTENT_KEY = new RegExp(`^(?:.*_)?(?:${CONTENT_KEYS})$`, 'is');

const KEPT_CONSOLE_LEVELS = ['warning', 'error', 'fatal'];
const LOG_TIME = /^\[\d{2}:\d{2}:\d{2}(?:\.\d{1,3})?\]\s*/;
/** The place in a file name from which on it tells nothing about the computer it lies on. */
const SOURCE_FOLDER = /(?:^|[/\\])((?:src|build|main)[/\\].*)$/s;

type Fields = Record<string, unknown>;

/** A copy of an error report without what people wrote, who they are, and what opens their doors. */
export function elLimpiador(value: unknown, depth = 0): unknown {
  if (depth > MAX_DEPTH) return '[demasiado hondo]';
  if (typeof value === 'string') return elCensor(value);
  if (Array.isArray(value)) return value.map((element) => elLimpiador(element, depth + 1));
  if (!isFields(value) || value instanceof Error) return value;

  const fields = depth === 0 ? reduceReport(value) : value;
  const isStackFrame = 'lineno' in fields || 'colno' in fields || 'in_app' in fields;
  return mapFields(fields, (field, key) => {
    if (isStackFrame && key === 'filename' && typeof field === 'string') {
      return SOURCE_FOLDER.exec(field)?.[1] ?? field;
    }
    if (CONTENT_KEY.test(key)) return '[quitado]';
    if (typeof field === 'string' && depth < MAX_DEPTH) return elCensorDeCampo(key, field);
    return elLimpiador(field, depth + 1);
  });
}

/** Reduces addresses to their shape, and drops what the console said below a warning. */
function reduceReport(report: Fields): Fields {
  return mapFields(report, (field, key) => {
    switch (key) {
      case 'request':
        return isFields(field) ? reduceTexts(field, ['url'], urlTemplate) : field;
      case 'breadcrumbs':
        if (Array.isArray(field)) return reduceBreadcrumbs(field);
        return isFields(field) && Array.isArray(field.values)
          ? { ...field, values: reduceBreadcrumbs(field.values) }
          : field;
      case 'message':
        return typeof field === 'string' ? withoutLogTime(field) : field;
      case 'logentry':
        return isFields(field)
          ? reduceTexts(field, ['formatted', 'message'], withoutLogTime)
          : field;
      default:
        return field;
    }
  });
}

function reduceBreadcrumbs(breadcrumbs: unknown[]): unknown[] {
  return breadcrumbs
    .filter(isKept)
    .map((breadcrumb) =>
      isFields(breadcrumb) && isFields(breadcrumb.data)
        ? { ...breadcrumb, data: reduceTexts(breadcrumb.data, ['url', 'to', 'from'], urlTemplate) }
        : breadcrumb,
    );
}

function isKept(breadcrumb: unknown): boolean {
  return (
    !isFields(breadcrumb) ||
    breadcrumb.category !== 'console' ||
    KEPT_CONSOLE_LEVELS.includes(String(breadcrumb.level))
  );
}

function reduceTexts(fields: Fields, keys: string[], reduce: (text: string) => string): Fields {
  return mapFields(fields, (field, key) =>
    keys.includes(key) && typeof field === 'string' && field !== '' ? reduce(field) : field,
  );
}

function withoutLogTime(text: string): string {
  return text.replace(LOG_TIME, '');
}

function mapFields(fields: Fields, map: (field: unknown, key: string) => unknown): Fields {
  return Object.fromEntries(Object.entries(fields).map(([key, field]) => [key, map(field, key)]));
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
