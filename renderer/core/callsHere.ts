import { handedIn } from './handedIn';

/** A call without a window of its own: with a telephone, or with the assistant. */
export interface CallHere {
  /** The microphone is off at once, whatever the service says. */
  hangUp(): unknown;
}

const running = new Set<CallHere>();
const watchers = new Set<() => void>();

/** Hears of every call here that begins, and answers what to do when it is over. */
export const onCallHereBegins = handedIn((_call: CallHere) => () => {});

/** Whether the person is in a call with somebody else already, who must not hear the one here. */
export const isInOtherCall = handedIn(async () => false);

/** The call has this window's microphone until the answer is called. */
export function beginCallHere(call: CallHere): () => void {
  running.add(call);
  const tellEnd = onCallHereBegins(call);
  tellWatchers();
  return () => {
    if (!running.delete(call)) return;
    tellEnd();
    tellWatchers();
  };
}

/** Hears when one begins or ends, until the answer is called. */
export function watchCallsHere(watcher: () => void): () => void {
  watchers.add(watcher);
  return () => watchers.delete(watcher);
}

function tellWatchers(): void {
  for (const tell of watchers) tell();
}

export function hasCallHere(): boolean {
  return running.size > 0;
}

/** For a call that the person takes instead: nobody hears two at once. */
export function endCallsHere(): void {
  for (const { hangUp } of [...running]) void hangUp();
}
