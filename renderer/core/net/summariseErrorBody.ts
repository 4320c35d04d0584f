import { asTexts } from './answerFields';
import { asRecord } from './json';

const MAX_LENGTH = 200;
const MAX_KEYS = 8;

/** What a refusal says, as one line for the log. */
export function summariseErrorBody(body: unknown): string {
  if (typeof body === 'string') return body.slice(0, MAX_LENGTH);
  if (typeof body !== 'object' || body === null) return 'sin cuerpo';
  const { error, message } = asRecord(body);
  const words = asTexts([error, message]);
  if (words.length > 0) return words.join(': ').slice(0, MAX_LENGTH);
  const keys = Object.keys(body);
  if (keys.length === 0) return 'cuerpo vacío';
  return `sin código; campos: ${keys.slice(0, MAX_KEYS).join(', ')}`.slice(0, MAX_LENGTH);
}
