let current = new AbortController();

/**
 * Aborted once somebody signs in, up or out: what was asked before that is of no more use to this
 * window, and must change nothing in it.
 */
export function sessionSignal(): AbortSignal {
  return current.signal;
}

export function renewSessionSignal(): AbortSignal {
  current.abort();
  current = new AbortController();
  return current.signal;
}
