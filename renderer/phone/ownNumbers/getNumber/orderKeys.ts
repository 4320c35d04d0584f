import { IdempotencyKeyHolder } from '../../api';

/** Outlives its screen: an order whose answer is still to come holds back the next one. */
export const orderKeys = new IdempotencyKeyHolder();
