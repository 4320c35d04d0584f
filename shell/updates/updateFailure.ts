import type { UpdateFailureReason } from '../../bridge';

/** One that the person can be told of. */
export class UpdateFailure extends Error {
  constructor(
    readonly reason: UpdateFailureReason,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
