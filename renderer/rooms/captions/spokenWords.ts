/** All that was said in a room. It can still be saved when the room is gone. */
export interface SpokenWords {
  isSaved(): boolean;
  save(): void;
}

/** As long as the words of a conversation that ended by itself can still be saved. */
export const TIME_TO_SAVE_MS = 60_000;
