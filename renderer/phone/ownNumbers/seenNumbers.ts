/** Ids of the numbers that the person has seen in their list: no new order brings one of these. */
export const seenNumbers = new Set<number>();
