/** What a window tells the person's other ones, also the moment before it is gone. */
export function createWindowNews<News>(channelName: string) {
  return {
    tell(news: News): void {
      const channel = new BroadcastChannel(channelName);
      channel.postMessage(news);
      channel.close();
    },

    /** Until the answer is called. */
    follow(listener: (news: News) => void): () => void {
      const channel = new BroadcastChannel(channelName);
      channel.onmessage = ({ data }: MessageEvent<News>) => listener(data);
      return () => channel.close();
    },
  };
}
