/** How far the service's clock is ahead of this computer's, in milliseconds. */
let leadMs = 0;

/** Takes the time from an answer that has just come. */
export function learnServiceClock(serviceTime: number): void {
  leadMs = Number.isFinite(serviceTime) ? serviceTime - Date.now() : 0;
}

/** What the service's clock shows when this computer's shows a time. */
export function toServiceTime(time: number): number {
  return time + leadMs;
}
