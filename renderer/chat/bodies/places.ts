import { API_HOST, API_HTTP, MAPS_WEB_BASE } from '../../core/constants';

export interface Place {
  /** In degrees, like the next. */
  latitude: number;
  longitude: number;
}

export function isValidCoordinate({ latitude, longitude }: Place): boolean {
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
}

export function mapsPageUrl({ latitude, longitude }: Place): string {
  return `${MAPS_WEB_BASE}/maps?q=${latitude},${longitude}`;
}

interface Setting {
  min: number;
  max: number;
  usual: number;
}

const ZOOM: Setting = { min: 1, max: 18, usual: 15 };
/** In pixels, like the next. */
const WIDTH: Setting = { min: 100, max: 1280, usual: 800 };
const HEIGHT: Setting = { min: 100, max: 1280, usual: 400 };

/** Where the service draws a map of a place. */
export function staticMapUrl(
  latitude: number,
  longitude: number,
  { zoom, ancho, alto }: { zoom?: number; ancho?: number; alto?: number } = {},
): string {
  const query = new URLSearchParams({
    lat: String(latitude),
    lng: String(longitude),
    zoom: within(ZOOM, zoom),
    width: within(WIDTH, ancho),
    height: within(HEIGHT, alto),
  });
  return `${API_HTTP}${API_HOST}/api/maps/static?${query}`;
}

function within({ min, max, usual }: Setting, value: number | undefined): string {
  const chosen = Number.isFinite(value) ? Math.round(value as number) : usual;
  return String(Math.min(max, Math.max(min, chosen)));
}
