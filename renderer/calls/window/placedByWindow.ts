import { createWindowNews } from '../../core/windowNews';
import type { LostRequest } from '../api';

/** What has become of the call that its own window places, of which no other window knows. */
export type PlacedByWindow =
  /** None where it was refused, or is over. */
  | { callSessionId: string | null }
  /** No answer has come, and it may ring all the same. */
  | { lost: LostRequest };

/** The main window ends what that one leaves behind. */
export const { tell: tellPlacedByWindow, follow: onPlacedByWindow } =
  createWindowNews<PlacedByWindow>('call-placed-by-window');
