const MINUTE_MS = 60_000;

let known = { minute: Number.NaN, zone: '' };

/** Such as "Europe/Madrid". Looked up once a minute: that takes long, and people travel. */
export function localTimeZone(): string {
  const minute = Math.floor(Date.now() / MINUTE_MS);
  if (minute !== known.minute) known = { minute, zone: readTimeZone() };
  return known.zone;
}

function readTimeZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
  } catch {
    return 'UTC';
  }
}
