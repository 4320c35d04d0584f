import { AppConfigProvider } from '../../core/configuration';
import { ErrorBoundary, ThemeProvider } from '../../core/ui';
import { NoticeToast } from '../NoticeToast';
import { MeetingWindowRoot } from '../screens';
import { reportRenderError } from './reportRenderError';

export function MeetingWindow() {
  return (
    <ErrorBoundary onError={reportRenderError}>
      <ThemeProvider>
        <AppConfigProvider>
          <NoticeToast />
          <MeetingWindowRoot />
        </AppConfigProvider>
      </ThemeProvider>
    </ErrorBoundary>
  );
}
