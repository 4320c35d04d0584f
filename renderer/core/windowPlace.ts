type Conversation = 'call' | 'meeting';

/** `offered` comes from a page that was still loading when another one asked. */
type Message = 'wanted' | 'offered' | 'asking' | boolean;

/** A page on a busy computer may need it. */
const ANSWER_WITHIN_MS = 5000;

const channelOf = (conversation: Conversation) =>
  new BroadcastChannel(`window-place/${conversation}`);

/** Asks the window of a conversation, which may ask the person, whether another one gets its place. */
export async function askForPlace(
  conversation: Conversation,
  /** The person may close the window in place of answering its question. */
  onClosed: (listener: () => void) => () => void,
  /** What silence means: the page is gone, unless its conversation still runs. */
  { withoutAnswer = true } = {},
): Promise<boolean> {
  const channel = channelOf(conversation);
  let stopListening = () => {};
  try {
    return await new Promise<boolean>((resolve) => {
      stopListening = onClosed(() => resolve(true));
      const timer = setTimeout(() => resolve(withoutAnswer), ANSWER_WITHIN_MS);
      channel.onmessage = ({ data }: MessageEvent<Message>) => {
        if (data === 'wanted') return;
        if (data === 'offered') channel.postMessage('wanted');
        else clearTimeout(timer);
        if (typeof data === 'boolean') resolve(data);
      };
      channel.postMessage('wanted');
    });
  } finally {
    stopListening();
    channel.close();
  }
}

/** Until the answer is called, `mayGo` decides for this window. All who ask meanwhile share one question. */
export function offerPlace(conversation: Conversation, mayGo: () => Promise<boolean>): () => void {
  const channel = channelOf(conversation);
  let answer: Promise<boolean> | undefined;
  channel.onmessage = async ({ data }: MessageEvent<Message>) => {
    if (data !== 'wanted') return;
    channel.postMessage('asking');
    answer ??= mayGo().finally(() => {
      answer = undefined;
    });
    channel.postMessage(await answer);
  };
  channel.postMessage('offered');
  return () => channel.close();
}
