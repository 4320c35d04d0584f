import type { TFunction } from 'i18next';

const BARE_ID = /^([\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}|guest_[\da-f]{6,})$/i;

/** Who set a guest's language, in words: nobody is named by an id. */
export function setterLabel(
  setBy: string,
  { myIdentity, names, t }: SetterSurroundings,
): string | undefined {
  const identity = setBy.trim();
  if (!identity) return undefined;
  if (identity === myIdentity) return t('call.guests.you');
  const name = names.get(identity)?.trim();
  if (name) return name;
  return BARE_ID.test(identity) ? t('call.guests.someone') : identity;
}

interface SetterSurroundings {
  myIdentity: string;
  names: ReadonlyMap<string, string>;
  t: TFunction;
}
