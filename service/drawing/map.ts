import { type Color, createCanvas, scatter } from './canvas';

const BLOCK: Color = [236, 233, 226];
const HOUSES: Color = [222, 217, 208];
const PARK: Color = [196, 222, 186];
const WATER: Color = [163, 203, 226];
const STREET: Color = [255, 255, 255];
const AVENUE: Color = [250, 220, 150];

const TILE_PIXELS = 256;
/** At this zoom a block of houses is as large as it looks on the map of a town. */
const TOWN_ZOOM = 15;
const BLOCK_PIXELS = 72;
const BLOCKS_BETWEEN_AVENUES = 5;

interface MapView {
  latitude: number;
  longitude: number;
  zoom: number;
  width: number;
  height: number;
}

/** An invented town, always the same one around the same point. */
export function drawMap({ latitude, longitude, zoom, width, height }: MapView): Buffer {
  const canvas = createCanvas(width, height);
  const scale = 2 ** (TOWN_ZOOM - zoom);
  const worldPixels = TILE_PIXELS * 2 ** TOWN_ZOOM;
  const centerX = ((longitude + 180) / 360) * worldPixels;
  const sine = Math.sin((latitude * Math.PI) / 180);
  const centerY = (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * worldPixels;

  /** From a point of the picture to the town's own streets, which run a little aslant. */
  const toTown = (x: number, y: number) => {
    const east = centerX + (x - width / 2) * scale;
    const south = centerY + (y - height / 2) * scale;
    return { u: east * 0.96 + south * 0.28, v: south * 0.96 - east * 0.28 };
  };
  const blockAt = (x: number, y: number) => {
    const { u, v } = toTown(x, y);
    return scatter(Math.floor(u / BLOCK_PIXELS), Math.floor(v / BLOCK_PIXELS));
  };
  const streets = (spacing: number, halfWidth: number) => (x: number, y: number) => {
    const { u, v } = toTown(x, y);
    const gap = Math.min(toNearest(u, spacing), toNearest(v, spacing));
    return (gap - halfWidth) / scale;
  };
  const river = (x: number, y: number) => {
    const { u, v } = toTown(x, y);
    const bend = Math.sin(u / 410) * 90 + Math.sin(u / 170) * 25;
    return (toNearest(v + bend, BLOCK_PIXELS * 23) - 34) / scale;
  };

  canvas.sky(BLOCK, BLOCK);
  canvas.shape((x, y) => (blockAt(x, y) < 0.45 ? -1 : 1), HOUSES);
  canvas.shape((x, y) => (blockAt(x, y) > 0.86 ? -1 : 1), PARK);
  canvas.shape(streets(BLOCK_PIXELS, 4), STREET);
  canvas.shape(river, WATER);
  canvas.shape(streets(BLOCK_PIXELS * BLOCKS_BETWEEN_AVENUES, 7), AVENUE);
  return canvas.toPng();
}

function toNearest(value: number, spacing: number): number {
  const rest = ((value % spacing) + spacing) % spacing;
  return Math.min(rest, spacing - rest);
}
