import { storage } from '../storage';

/** Followed by the account whose deletion was asked for on this computer. */
const KEY = 'tavio.borrado.pedido.';

/** The account goes later, when the person confirms it in their mail. */
export const deletionWish = {
  note: (accountId: string) => storage.setItem(KEY + accountId, '1'),
  forget: (accountId: string) => storage.removeItem(KEY + accountId),
  isThere: (accountId: string) => storage.getItem(KEY + accountId) !== null,
};
