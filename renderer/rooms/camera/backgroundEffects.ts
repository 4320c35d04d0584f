import { currentAccountId } from '../../core/session';

const STORAGE_KEY = 'tavio.backgroundEffect';

/** The pictures that ship, in the order of the menu. */
export const BACKGROUND_PICTURES = [
  'office',
  'loft',
  'study',
  'forest',
  'beach',
  'glacier',
  'alien',
  'ruins',
  'starship',
] as const;

export type BackgroundPicture = (typeof BACKGROUND_PICTURES)[number];

/** What stands behind a person on their own camera. */
export type BackgroundEffect = 'none' | 'soft' | 'strong' | `image:${BackgroundPicture}`;

/** Without pictures. */
export const PLAIN_EFFECTS = ['none', 'soft', 'strong'] as const;

const EFFECTS: readonly BackgroundEffect[] = [
  ...PLAIN_EFFECTS,
  ...BACKGROUND_PICTURES.map(showing),
];

export function showing(picture: BackgroundPicture): BackgroundEffect {
  return `image:${picture}`;
}

export function pictureOf(effect: BackgroundEffect): BackgroundPicture | undefined {
  return BACKGROUND_PICTURES.find((picture) => showing(picture) === effect);
}

/** The last one that could be shown to whoever is signed in; a guest's page keeps one for itself. */
export function readSavedEffect(): BackgroundEffect {
  try {
    const saved = localStorage.getItem(keyOfThePerson());
    // What there was before the blur had two strengths.
    if (saved === 'blur') return 'soft';
    return EFFECTS.find((effect) => effect === saved) ?? 'none';
  } catch {
    return 'none';
  }
}

export function saveEffect(effect: BackgroundEffect): void {
  try {
    localStorage.setItem(keyOfThePerson(), effect);
  } catch {
    // It still holds in this room.
  }
}

function keyOfThePerson(): string {
  const id = currentAccountId();
  if (!id) return STORAGE_KEY;
  const own = `${STORAGE_KEY}.${id}`;
  // Earlier versions kept one for everybody at this computer: it is theirs who come first.
  const shared = localStorage.getItem(STORAGE_KEY);
  if (shared !== null) {
    if (localStorage.getItem(own) === null) localStorage.setItem(own, shared);
    localStorage.removeItem(STORAGE_KEY);
  }
  return own;
}
