export interface GridEntry {
  identity: string;
  esLocal: boolean;
  /** When the person last spoke, in milliseconds. */
  ultimaVez?: number;
}

interface VisibleTiles {
  visibles: string[];
  cuantosMas: number;
}

/** The person oneself first, then who spoke last. In a silent room nobody changes places. */
export function chooseVisibleTiles(
  entries: readonly GridEntry[],
  most: number,
  visibleBefore: readonly string[] = [],
): VisibleTiles {
  if (entries.length <= most) {
    return { visibles: entries.map(({ identity }) => identity), cuantosMas: 0 };
  }
  const before = new Set(visibleBefore);
  const rank = ({ identity, esLocal, ultimaVez = 0 }: GridEntry) => [
    Number(esLocal),
    ultimaVez,
    Number(before.has(identity)),
  ];
  const visibles = [...entries]
    .sort((one, other) => {
      const ranks = rank(one);
      const difference = rank(other)
        .map((value, at) => value - (ranks[at] as number))
        .find((value) => value !== 0);
      return difference ?? (one.identity < other.identity ? -1 : 1);
    })
    .slice(0, most)
    .map(({ identity }) => identity);
  return { visibles, cuantosMas: entries.length - most };
}
