import { LocalTranslationScreen } from '../../calls';
import { reportRenderError } from './reportRenderError';
import { WindowProviders } from './WindowProviders';

/** The window in which two people in one room talk through one computer. */
export function LocalTranslationWindowRoot() {
  return (
    <WindowProviders onError={reportRenderError}>
      <LocalTranslationScreen />
    </WindowProviders>
  );
}
