/** Each store of calls answers for its own. */
const answers: (() => boolean)[] = [];

export function answerForCalls(isInCall: () => boolean): void {
  answers.push(isInCall);
}

/** Whether this window knows of a call that the person is in, or makes. */
export function isCallUnderWay(): boolean {
  return answers.some((isInCall) => isInCall());
}
