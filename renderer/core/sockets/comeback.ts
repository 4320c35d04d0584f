import { type RetryPolicy, retryDelay } from '../net';

/**
 * Opens a line again that the service itself refused or ended, later each time. The client takes that
 * for final, though the service may soon be well again.
 */
export class Comeback {
  private refusals = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly delays: Omit<RetryPolicy, 'maxRetries'>) {}

  plan(connect: () => void): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(connect, retryDelay(this.refusals, this.delays));
    this.refusals += 1;
  }

  /** The line is up. */
  done(): void {
    clearTimeout(this.timer);
    this.refusals = 0;
  }
}
