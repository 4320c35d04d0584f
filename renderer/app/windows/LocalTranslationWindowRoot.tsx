import { PlainPage } from '../PlainPage';
import { reportRenderError } from './reportRenderError';
import { WindowProviders } from './WindowProviders';

/** The window in which two people in one room talk through one computer. */
export function LocalTranslationWindowRoot() {
  return (
    <WindowProviders onError={reportRenderError}>
      <PlainPage title="tabs.localTranslation" />
    </WindowProviders>
  );
}
