const TIMEOUT_MS = 30_000;

/** The page's own, unless a caller brings others. */
export interface RequestMeans {
  hacerFetch?: typeof fetch;
  programar?: (run: () => void, delayMs: number) => unknown;
  cancelar?: (timer: never) => void;
}

/** One request with its whole answer: it is given up when reading it takes too long, too. */
export async function fetchWithTimeout<Result>(
  address: string,
  options: Omit<RequestInit, 'signal'>,
  readAnswer: (answer: Response) => Result | Promise<Result>,
  timeoutMs = TIMEOUT_MS,
  { hacerFetch = fetch, programar = setTimeout, cancelar = clearTimeout }: RequestMeans = {},
): Promise<Result> {
  const controller = new AbortController();
  const timer = programar(() => controller.abort(), timeoutMs);
  try {
    return await readAnswer(await hacerFetch(address, { ...options, signal: controller.signal }));
  } finally {
    cancelar(timer as never);
  }
}
