type Conversation = 'call' | 'meeting';

/** A page on a busy computer may need it. One that is gone says nothing. */
const ANSWER_WITHIN_MS = 5000;

const channelOf = (conversation: Conversation) =>
  new BroadcastChannel(`window-place/${conversation}`);

/** Asks the window whose conversation is over, which may ask the person, whether another one gets its place. */
export async function askForPlace(
  conversation: Conversation,
  /** The person may close the window in place of answering its question. */
  onClosed: (listener: () => void) => () => void,
): Promise<boolean> {
  const channel = channelOf(conversation);
  let stopListening = () => {};
  try {
    return await new Promise<boolean>((resolve) => {
      stopListening = onClosed(() => resolve(true));
      const timer = setTimeout(() => resolve(true), ANSWER_WITHIN_MS);
      channel.onmessage = ({ data }) => {
        clearTimeout(timer);
        if (typeof data === 'boolean') resolve(data);
      };
      channel.postMessage('wanted');
    });
  } finally {
    stopListening();
    channel.close();
  }
}

/** Until the answer is called, `mayGo` decides for this window. */
export function offerPlace(conversation: Conversation, mayGo: () => Promise<boolean>): () => void {
  const channel = channelOf(conversation);
  channel.onmessage = async ({ data }) => {
    if (data !== 'wanted') return;
    channel.postMessage('asking');
    channel.postMessage(await mayGo());
  };
  return () => channel.close();
}
