import { createWindowNews } from '../../../core/windowNews';

/**
 * Of a call that the person has taken up at another device, by its id. The main window, which sees only that
 * the call's own one closes, would end it there.
 */
export const { tell: tellCallGoesOnElsewhere, follow: onCallGoesOnElsewhere } =
  createWindowNews<string>('call-goes-on-elsewhere');
