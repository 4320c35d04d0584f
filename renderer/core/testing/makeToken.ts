/** Shaped like the service's tokens. */
export function makeToken(userId: string, lifetimeSeconds = 3600): string {
  const nowSeconds = Math.floor(Date.now() / 1000);
  const payload = { userId, iat: nowSeconds, exp: nowSeconds + lifetimeSeconds };
  return `header.${btoa(JSON.stringify(payload))}.signature`;
}
