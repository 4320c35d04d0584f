/** What a telephone does when it is called. */
type Telephone =
  | { picksUpAfterMs: number; language: string }
  | { refusal: 'busy' | 'wrong_number' }
  /** Rings in vain; some call back later on. */
  | { refusal: 'no_answer'; callsBackIn?: string };

/** France gives these numbers to films only: nobody's telephone rings by mistake. */
const TELEPHONES: Record<string, Telephone> = {
  '+33639980001': { picksUpAfterMs: 2000, language: 'fr' },
  '+33639980002': { refusal: 'busy' },
  '+33639980003': { refusal: 'no_answer' },
  '+33639980004': { refusal: 'wrong_number' },
  '+33639980005': { refusal: 'no_answer', callsBackIn: 'fr' },
};

export function telephoneAt(number: string): Telephone {
  return TELEPHONES[number] ?? { refusal: 'wrong_number' };
}

/** A whole international number. */
export function isPhoneNumber(text: string): boolean {
  return /^\+[1-9]\d{6,14}$/.test(text);
}
