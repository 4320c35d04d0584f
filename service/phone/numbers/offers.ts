/** A run of numbers that nobody has: each country keeps some for films. */
interface Place {
  /** As people write it, in any of the languages; the first one is shown. */
  names: string[];
  /** How its postal codes begin. */
  postalCodes?: string[];
  prefix: string;
  /** How many more digits follow the prefix. */
  digits: number;
}

export interface Offer {
  country: string;
  type: string;
  needsDocuments: boolean;
  needsLocalAddress: boolean;
  places: Place[];
}

export const OFFERS: Offer[] = [
  {
    country: 'FR',
    type: 'local',
    needsDocuments: false,
    needsLocalAddress: false,
    places: [{ names: ['Paris'], prefix: '+3319900', digits: 4 }],
  },
  {
    country: 'GB',
    type: 'mobile',
    needsDocuments: true,
    needsLocalAddress: false,
    places: [{ names: [], prefix: '+447700900', digits: 3 }],
  },
  {
    country: 'DE',
    type: 'local',
    needsDocuments: true,
    needsLocalAddress: true,
    places: [
      {
        names: ['Berlin', 'Berlín', 'Berlino', 'Berlim', 'برلين', 'Берлин', '柏林', 'ベルリン'],
        postalCodes: ['10', '12', '13'],
        prefix: '+493023125',
        digits: 3,
      },
      {
        names: ['Hamburg', 'Hamburgo', 'Hambourg', 'Amburgo', 'هامبورغ', 'Гамбург', '汉堡'],
        postalCodes: ['20', '21', '22'],
        prefix: '+494066969',
        digits: 3,
      },
      {
        names: ['München', 'Munich', 'Monaco di Baviera', 'Munique', 'ميونخ', 'Мюнхен', '慕尼黑'],
        postalCodes: ['80', '81'],
        prefix: '+498999998',
        digits: 3,
      },
    ],
  },
];

const SHOWN_NUMBERS = 4;
/** Shares no divisor with a power of ten, so that it comes past every number once. */
const STEP = 37;

export function findOffer(country: string, type: string): Offer | undefined {
  return OFFERS.find((offer) => offer.country === country && offer.type === type);
}

/** The place that a city or a postal code names; where the address doesn't count, the only one. */
export function findPlace(offer: Offer, near: string): Place | undefined {
  if (!offer.needsLocalAddress) return offer.places[0];
  const wanted = fold(near);
  return offer.places.find(
    ({ names, postalCodes = [] }) =>
      names.some((name) => fold(name) === wanted) ||
      (/^\d{5}$/.test(wanted) && postalCodes.some((code) => wanted.startsWith(code))),
  );
}

export function freeNumbers(place: Place, isHeld: (number: string) => boolean): string[] {
  const free: string[] = [];
  for (const number of numbersOf(place)) {
    if (free.length === SHOWN_NUMBERS) break;
    if (!isHeld(number)) free.push(number);
  }
  return free;
}

export function isNumberOf({ prefix, digits }: Place, number: string): boolean {
  const rest = number.slice(prefix.length);
  return number.startsWith(prefix) && rest.length === digits && /^\d+$/.test(rest);
}

function* numbersOf({ prefix, digits }: Place): Generator<string> {
  const count = 10 ** digits;
  for (let index = 1; index <= count; index += 1) {
    yield prefix + String((index * STEP) % count).padStart(digits, '0');
  }
}

function fold(text: string): string {
  return text.trim().normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();
}
