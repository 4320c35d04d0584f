export type Listener<Payload> = (payload: Payload) => unknown;

/** One listener's failure, at once or later, keeps nothing from the others. */
export function callListener<Payload>(
  listener: Listener<Payload>,
  payload: Payload,
  onFailure: (error: unknown) => void,
): void {
  try {
    const work = listener(payload);
    if (work instanceof Promise) work.catch(onFailure);
  } catch (error) {
    onFailure(error);
  }
}
