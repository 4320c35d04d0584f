import { ALL_LANGUAGES, getLanguageByCodeFromList, type Language } from '../../core/constants';
import { logger } from '../../core/log';

/** Links and addresses are the same in every language. */
const ADDRESSES = /(https?:\/\/|www\.)\S+|[\w.+-]{1,64}@[\w.-]+/gi;
/** Of these, one says as much as a word, and tells its language. */
const WORD_SIGNS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;
/** Both Chinese and Japanese write so, and this short nobody can tell them apart. */
const SHORT_HAN = /^[\p{Script=Han}\P{L}]{1,10}$/u;
const HAN_LANGUAGES = ['zh', 'ja'];
/** A longer text tells nothing more about its language, and takes its time. */
const MUESTRA_MAXIMA = 2000;
const MIN_CONFIDENCE = 0.3;
const MAX_CANDIDATES = 5;
/** Candidates that are closer than this are equally likely. */
const TIE = 0.1;
const SENDER_LANGUAGE_CONFIDENCE = 0.7;

export interface DetectedLanguage {
  /** A code of `ALL_LANGUAGES`. */
  language: string;
  /** From 0 to 1. */
  confidence: number;
}

/** Tells in which language a message is written. Never rejects: what can't be told is null. */
export class LanguageDetection {
  private static readonly instance = new LanguageDetection();

  static getInstance(): LanguageDetection {
    return LanguageDetection.instance;
  }

  /**
   * Has the detector at hand before the first text. Its tables are large, and the window answers
   * nobody while they are unpacked.
   */
  async prepare(): Promise<void> {
    await loadDetector().catch((error) => {
      logger.messaging.error('[LanguageDetection] Sin detector de idiomas:', error);
    });
  }

  async detectLanguage(text: string | null | undefined): Promise<string | null> {
    const sample = toSample(text);
    if (!sample) {
      logger.messaging.log('[LanguageDetection] Texto muy corto para detectar idioma');
      return null;
    }
    const [best] = await detect(sample);
    if (!best) {
      logger.messaging.log('[LanguageDetection] No se pudo determinar el idioma');
      return null;
    }
    if (this.isSupportedLanguage(best.language)) return best.language;
    logger.messaging.warn(`[LanguageDetection] Idioma no soportado: ${best.language}`);
    return null;
  }

  /** The likely ones, best first. */
  async detectLanguageWithConfidence(text: string | null | undefined): Promise<DetectedLanguage[]> {
    const sample = toSample(text);
    if (!sample) return [];
    const candidates = (await detect(sample))
      .filter(({ confidence }) => confidence >= MIN_CONFIDENCE)
      .filter(({ language }) => this.isSupportedLanguage(language))
      .slice(0, MAX_CANDIDATES);
    logger.translation.debug(
      '[LanguageDetection] Posibles idiomas:',
      candidates
        .map(({ language, confidence }) => `${language} (${(confidence * 100).toFixed(1)}%)`)
        .join(', '),
    );
    return candidates;
  }

  /**
   * Whether a text may well be written in this language, however unsure that is. Two Han signs may be
   * anything.
   */
  async mayBeIn(language: string, text: string): Promise<boolean> {
    const sample = toSample(text);
    if (!sample || SHORT_HAN.test(sample)) return false;
    const guesses = await detect(sample);
    return guesses.find((one) => this.isSupportedLanguage(one.language))?.language === language;
  }

  /** Short texts look alike in many languages: then it is the one that their sender speaks. */
  async detectLanguageWithDisambiguation(
    text: string | null | undefined,
    senderLanguage?: string | null,
  ): Promise<DetectedLanguage | null> {
    const isHanWriter = HAN_LANGUAGES.includes(senderLanguage ?? '');
    if (senderLanguage && isHanWriter && SHORT_HAN.test(toSample(text) ?? '')) {
      return { language: senderLanguage, confidence: SENDER_LANGUAGE_CONFIDENCE };
    }
    const candidates = await this.detectLanguageWithConfidence(text);
    const [best, second] = candidates;
    if (!best) {
      if (!senderLanguage || !this.isSupportedLanguage(senderLanguage)) return null;
      logger.messaging.log(
        `[LanguageDetection] Sin deteccion, usando idioma del remitente: '${senderLanguage}'`,
      );
      return { language: senderLanguage, confidence: SENDER_LANGUAGE_CONFIDENCE };
    }
    if (!second || best.confidence - second.confidence >= TIE) return best;
    const spoken = candidates.find(({ language }) => language === senderLanguage);
    if (!spoken) return best;
    logger.messaging.log(
      `[LanguageDetection] Desambiguacion: usando idioma del remitente '${senderLanguage}'`,
    );
    return spoken;
  }

  isSupportedLanguage(code: string): boolean {
    return getLanguageByCodeFromList(code, ALL_LANGUAGES) !== undefined;
  }

  /** In the language itself. */
  getLanguageName(code: string): string | null {
    return getLanguageByCodeFromList(code, ALL_LANGUAGES)?.name ?? null;
  }

  async detectLanguageObject(text: string | null | undefined): Promise<Language | null> {
    const code = await this.detectLanguage(text);
    return (code && getLanguageByCodeFromList(code, ALL_LANGUAGES)) || null;
  }

  dispose(): void {}
}

export const languageDetection = LanguageDetection.getInstance();

let detector: Promise<typeof import('tinyld')> | undefined;

function loadDetector() {
  // To import it for each text would take longer than to find the language.
  detector ??= import('tinyld');
  return detector;
}

/** Whether there is anything in a text that reads otherwise in another language. */
export function hasWords(text: string | null | undefined): boolean {
  return toSample(text) !== null;
}

function toSample(text: string | null | undefined): string | null {
  const words = text?.slice(0, MUESTRA_MAXIMA).replace(ADDRESSES, ' ').trim();
  return words && tellsLanguage(words) ? words : null;
}

function tellsLanguage(text: string): boolean {
  const letters = text.match(/\p{L}/gu)?.length ?? 0;
  return WORD_SIGNS.test(text) || letters >= (/\p{Script=Latin}/u.test(text) ? 3 : 2);
}

/** Also in languages that nobody can choose here. */
async function detect(sample: string): Promise<DetectedLanguage[]> {
  try {
    const { detectAll } = await loadDetector();
    return detectAll(sample).map(({ lang, accuracy }) => ({
      language: lang,
      confidence: accuracy,
    }));
  } catch (error) {
    logger.messaging.error('[LanguageDetection] Error detectando idioma:', error);
    return [];
  }
}
