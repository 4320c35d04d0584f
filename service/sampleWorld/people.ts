import type { Face } from '../drawing';

export interface SamplePerson {
  username: string;
  display_name: string;
  preferred_language: string;
  voice_gender: 'female' | 'male';
  isOnline: boolean;
  face: Face;
}

export const MARTA: SamplePerson = {
  username: 'marta_ruiz',
  display_name: 'Marta Ruiz',
  preferred_language: 'es',
  voice_gender: 'female',
  isOnline: true,
  face: {
    background: [
      [250, 214, 165],
      [240, 170, 130],
    ],
    skin: [238, 196, 166],
    hair: [96, 56, 36],
    clothes: [46, 110, 120],
    hairStyle: 'long',
  },
};

/** The one who answers, and in her own language. */
export const CHLOE: SamplePerson = {
  username: 'chloe_martin',
  display_name: 'Chloé Martin',
  preferred_language: 'fr',
  voice_gender: 'female',
  isOnline: true,
  face: {
    background: [
      [214, 226, 190],
      [160, 190, 140],
    ],
    skin: [246, 214, 190],
    hair: [206, 150, 80],
    clothes: [90, 80, 140],
    hairStyle: 'bun',
    glasses: true,
  },
};

export const OMAR: SamplePerson = {
  username: 'omar_haddad',
  display_name: 'Omar Haddad',
  preferred_language: 'ar',
  voice_gender: 'male',
  isOnline: false,
  face: {
    background: [
      [176, 214, 230],
      [120, 170, 205],
    ],
    skin: [198, 146, 110],
    hair: [38, 30, 30],
    clothes: [200, 90, 70],
    hairStyle: 'short',
    beard: true,
  },
};

export const NIA: SamplePerson = {
  username: 'nia_clarke',
  display_name: 'Nia Clarke',
  preferred_language: 'en',
  voice_gender: 'female',
  isOnline: true,
  face: {
    background: [
      [230, 200, 230],
      [180, 140, 190],
    ],
    skin: [140, 94, 70],
    hair: [30, 22, 24],
    clothes: [240, 180, 70],
    hairStyle: 'curly',
  },
};

export const SAMPLE_PEOPLE = [MARTA, CHLOE, OMAR, NIA];
