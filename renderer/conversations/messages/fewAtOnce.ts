/** Runs what it is given, but only so many at once; the others wait in their order. */
export function createQueue(places: number) {
  const waiting: (() => void)[] = [];
  let free = places;

  return async function run<Value>(work: () => Promise<Value>): Promise<Value> {
    if (free > 0) free -= 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else free += 1;
    }
  };
}
