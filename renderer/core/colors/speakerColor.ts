const ON_LIGHT = [
  '#286aec',
  '#097e80',
  '#24823d',
  '#a36200',
  '#c2456f',
  '#7b5ea7',
  '#007e8a',
  '#9d632e',
];
const ON_DARK = [
  '#6a98f2',
  '#0caaae',
  '#31b053',
  '#de8500',
  '#d57f9c',
  '#a591c3',
  '#00abba',
  '#cb8b4e',
];

/** The colour in which somebody's name is written: always the same for the same id or name. */
export function speakerColor(
  speaker: string,
  { sobreFondoOscuro = false }: { sobreFondoOscuro?: boolean } = {},
): string {
  let hash = 0;
  for (let at = 0; at < speaker.length; at += 1) {
    hash = speaker.charCodeAt(at) + ((hash << 5) - hash);
  }
  const colors = sobreFondoOscuro ? ON_DARK : ON_LIGHT;
  return colors[Math.abs(hash) % colors.length] as string;
}

/** Reads `rgb()`, `#rgb` and `#rrggbb`; any other colour isn't dark. */
export function isDarkColor(color: string): boolean {
  const channels = readChannels(color.trim().toLowerCase());
  if (!channels) return false;
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const value = channel / 255;
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.4;
}

function readChannels(color: string): number[] | null {
  const decimal = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)/.exec(color);
  if (decimal) return decimal.slice(1).map(Number);
  const digits = /^#([\da-f]{3}|[\da-f]{6})$/.exec(color)?.[1];
  const pairs = digits?.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  return pairs?.match(/../g)?.map((pair) => Number.parseInt(pair, 16)) ?? null;
}
