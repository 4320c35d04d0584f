const CHANNEL = 'window-place';
/** A page on a busy computer may need it. One that is gone says nothing. */
const ANSWER_WITHIN_MS = 5000;

/** Asks the window whose conversation is over, which may ask the person, whether another one gets its place. */
export async function askForPlace(): Promise<boolean> {
  const channel = new BroadcastChannel(CHANNEL);
  try {
    return await new Promise<boolean>((resolve) => {
      const timer = setTimeout(() => resolve(true), ANSWER_WITHIN_MS);
      channel.onmessage = ({ data }) => {
        clearTimeout(timer);
        if (typeof data === 'boolean') resolve(data);
      };
      channel.postMessage('wanted');
    });
  } finally {
    channel.close();
  }
}

/** Until the answer is called, `mayGo` decides for this window. */
export function offerPlace(mayGo: () => Promise<boolean>): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = async ({ data }) => {
    if (data !== 'wanted') return;
    channel.postMessage('asking');
    channel.postMessage(await mayGo());
  };
  return () => channel.close();
}
