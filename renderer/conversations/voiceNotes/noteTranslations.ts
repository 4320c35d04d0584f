import i18next from 'i18next';
import type { MessageRow } from '../../../bridge';
import { currentAccountId } from '../../core/session';
import type { VoiceGender } from '../../core/ui';
import { MessagesDatabase, watchAccount } from '../../store';
import { audioTranslationService } from './audioTranslationService';
import type { VoiceNoteDisplayOptions } from './displayOptions';
import { translationColumns } from './translationColumns';

export interface TranslationOrder {
  /** "unknown" when the service has to find out. */
  sourceLanguage?: string | null;
  targetLanguage: string;
  gender: VoiceGender;
  displayOptions: VoiceNoteDisplayOptions;
  /** The person did not ask for it. */
  isAutomatic: boolean;
}

/** What the message gains, or what went wrong, in words for the person. */
export type NoteTranslation = { columns: Partial<MessageRow> } | { error: string };

interface Run {
  order: TranslationOrder;
  result: Promise<NoteTranslation>;
}

/** By account and message: they go on when nobody looks at their notes any more. */
const runs = new Map<string, Run>();

const keyOf = (id: string) => `${currentAccountId()} ${id}`;

/** The translation of this note that is under way. */
export const runningTranslation = (id: string) => runs.get(keyOf(id))?.result;

/**
 * Has a note translated and stores that with its message. Callers with the same order share one run; a
 * newer order takes the place of an older one, unless the person had asked for that.
 */
export function translateNote(
  id: string,
  audio: string,
  order: TranslationOrder,
  store: (id: string, columns: Partial<MessageRow>) => unknown,
): Promise<NoteTranslation> {
  const key = keyOf(id);
  const before = runs.get(key);
  if (
    before &&
    (isSameOrder(before.order, order) || (order.isAutomatic && !before.order.isAutomatic))
  )
    return before.result;
  const isSameAccount = watchAccount();
  const isNewest = () => isSameAccount() && runs.get(key) === run;
  const isWanted = async () => !(await MessagesDatabase.getInstance().isGone(id)) && isNewest();

  async function translate(): Promise<NoteTranslation> {
    const { sourceLanguage, targetLanguage, gender } = order;
    const made = await audioTranslationService.translateFromUrl(
      audio,
      targetLanguage,
      gender,
      sourceLanguage,
      isWanted,
    );
    if (!made.success) return { error: made.error };
    if (!made.metadata) return { error: i18next.t('chat.voiceMessage.errorTranslatingGeneral') };
    const columns = translationColumns(made.translatedAudioUrl, made.metadata, order);
    if (isNewest()) await store(id, columns);
    return { columns };
  }

  const run: Run = { order, result: Promise.resolve().then(translate) };
  runs.set(key, run);
  void run.result.finally(() => {
    if (runs.get(key) === run) runs.delete(key);
  });
  return run.result;
}

function isSameOrder(one: TranslationOrder, other: TranslationOrder): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
