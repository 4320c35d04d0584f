type AnyFunction = (...args: never[]) => unknown;

/** Called like any function, or drawn like any component. */
export type HandedIn<Needed extends AnyFunction> = Needed & { handIn(given: Needed): void };

/**
 * What a feature needs of one that stands above it, and so can't import. The feature says what that is,
 * and what holds as long as there is none; `app/` hands it in before anything is drawn.
 */
export function handedIn<Needed extends AnyFunction>(without: Needed): HandedIn<Needed> {
  let current: AnyFunction = without;
  const call = (...args: never[]) => current(...args);
  const handIn = (given: Needed) => {
    current = given;
  };
  return Object.assign(call as Needed, { handIn });
}
