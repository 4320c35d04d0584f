/*
 * Draws a map as a PNG for signed-in users, once the place, zoom and size from the query are found
 * to be in range.
 */
import { drawMap } from '../drawing';
import { bytes, type Router, refuse } from '../http';

export function addMapCalls(router: Router): void {
  router.signedIn('GET', '/api/maps/static', ({ query }) => {
    // Without the NaN a missing or empty value would become 0, which is a valid latitude. NaN
    // fails every comparison below.
    const number = (name: string) => Number(query.get(name) || Number.NaN);
    const view = {
      latitude: number('lat'),
      longitude: number('lng'),
      zoom: number('zoom'),
      width: number('width'),
      height: number('height'),
    };
    const isValid =
      Math.abs(view.latitude) <= 85 &&
      Math.abs(view.longitude) <= 180 &&
      isWholeBetween(view.zoom, 1, 18) &&
      isWholeBetween(view.width, 100, 1280) &&
      isWholeBetween(view.height, 100, 1280);
    return isValid ? bytes(drawMap(view), 'image/png') : refuse(400, 'BAD_MAP');
  });
}

function isWholeBetween(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most;
}
