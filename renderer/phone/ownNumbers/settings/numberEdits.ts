import { ANSWER_MODES, type AnswerMode, type NumberChanges, type PhoneNumber } from '../../api';

/** The settings of a number as they stand in the form. */
export interface NumberEdits {
  mode: string;
  forwardTo: string;
  callerLanguage: string;
  answerLanguage: string;
  originalVolume: number | null;
}

export function editsOf(number: PhoneNumber): NumberEdits {
  return {
    mode: number.answerMode ?? 'off',
    forwardTo: number.forwardTo ?? '',
    callerLanguage: number.callerLanguage ?? '',
    answerLanguage: number.answerLanguage ?? '',
    originalVolume: number.originalVolume,
  };
}

/** The edits once the number has changed: what nobody has touched since `untouched` follows it. */
export function followNumber(
  edits: NumberEdits,
  untouched: NumberEdits,
  now: PhoneNumber,
): NumberEdits {
  const isTouched = ([name, value]: [string, unknown]) =>
    value !== untouched[name as keyof NumberEdits];
  return { ...editsOf(now), ...Object.fromEntries(Object.entries(edits).filter(isTouched)) };
}

/** The present mode stays on offer, also where it can't be chosen any more. */
export function offeredAnswerModes({ answerMode, answerModes }: PhoneNumber): AnswerMode[] {
  const present = ANSWER_MODES.find((mode) => mode === answerMode);
  const isMissing = present && answerModes.length > 0 && !answerModes.includes(present);
  return isMissing ? [...answerModes, present] : answerModes;
}

/** The person's own assistant answers, which is set up elsewhere. */
export function isAssistantMode({ answerMode, answerModes }: PhoneNumber): boolean {
  return answerMode === 'ai' && !answerModes.includes('ai');
}

/** Only what differs from the number. The edited telephone is in its international form. */
export function numberSettingsChanges(number: PhoneNumber, edits: NumberEdits): NumberChanges {
  const before = editsOf(number);
  const changes: NumberChanges = {};
  if (edits.mode !== before.mode) changes.answerMode = edits.mode;
  if (edits.mode === 'forward' && edits.forwardTo !== before.forwardTo) {
    changes.forwardTo = edits.forwardTo;
  }
  for (const side of ['callerLanguage', 'answerLanguage'] as const) {
    if (edits[side] && edits[side] !== before[side]) changes[side] = edits[side];
  }
  const { originalVolume } = edits;
  const hasVolume = originalVolume !== null && before.originalVolume !== null;
  if (hasVolume && originalVolume !== before.originalVolume) {
    changes.originalVolume = originalVolume;
  }
  return changes;
}
