import { keysOfAccounts } from '../../api';

/** An order whose answer is still to come holds back the next one, also in another wizard. */
export const orderKeys = keysOfAccounts();
