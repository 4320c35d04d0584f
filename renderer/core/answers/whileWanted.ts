/** For an effect, which returns what this returns: no answer reaches it once it has been cleaned up. */
export function whileWanted<Value>(
  answer: Promise<Value>,
  take: (value: Value) => void,
): () => void {
  let isWanted = true;
  void answer.then((value) => {
    if (isWanted) take(value);
  });
  return () => {
    isWanted = false;
  };
}
