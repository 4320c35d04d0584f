import { AppConfigProvider } from '../../core/configuration';
import { ErrorBoundary, ThemeProvider } from '../../core/ui';
import { LocalTranslationScreen } from '../screens';
import { reportRenderError } from './reportRenderError';

/** The window in which two people in one room talk through one computer. */
export function LocalTranslationWindowRoot() {
  return (
    <ErrorBoundary onError={reportRenderError}>
      <ThemeProvider>
        <AppConfigProvider>
          <LocalTranslationScreen />
        </AppConfigProvider>
      </ThemeProvider>
    </ErrorBoundary>
  );
}
