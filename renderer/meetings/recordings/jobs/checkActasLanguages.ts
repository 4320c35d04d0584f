export const MAX_LANGUAGES = 5;

export interface LanguageChoice {
  /** One for each language spoken, the main one first; empty until it is chosen. */
  idiomas: string[];
  idiomaDelActa?: string;
  conActa: boolean;
  losQueAdmiteElServidor: string[];
}

export type LanguageProblem =
  | 'sin_lista_de_idiomas'
  | 'faltan_idiomas'
  | 'demasiados_idiomas'
  | 'idiomas_repetidos'
  | 'idioma_desconocido'
  | 'falta_idioma_del_acta';

/** Minutes in the wrong languages are worth nothing, so a choice goes out only when it is whole. */
export function checkActasLanguages(
  choice: LanguageChoice,
): { listo: true } | { listo: false; porque: LanguageProblem } {
  const porque = findProblem(choice);
  return porque ? { listo: false, porque } : { listo: true };
}

function findProblem(choice: LanguageChoice): LanguageProblem | null {
  const { idiomas, idiomaDelActa = '', conActa, losQueAdmiteElServidor: offered } = choice;
  if (offered.length === 0) return 'sin_lista_de_idiomas';
  if (idiomas.length === 0 || idiomas.includes('')) return 'faltan_idiomas';
  if (idiomas.length > MAX_LANGUAGES) return 'demasiados_idiomas';
  if (new Set(idiomas).size < idiomas.length) return 'idiomas_repetidos';
  if (!idiomas.every((code) => offered.includes(code))) return 'idioma_desconocido';
  // With one language there is nothing to ask: the minutes come in it.
  const asksForMinutes = conActa && idiomas.length > 1;
  return asksForMinutes && !offered.includes(idiomaDelActa) ? 'falta_idioma_del_acta' : null;
}
