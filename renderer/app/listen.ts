/** Answers how to stop. */
export function listen<Raised extends Event>(
  target: EventTarget,
  event: string,
  listener: (event: Raised) => void,
): () => void {
  target.addEventListener(event, listener as (event: Event) => void);
  return () => target.removeEventListener(event, listener as (event: Event) => void);
}
