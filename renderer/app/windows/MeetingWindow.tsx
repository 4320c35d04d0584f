import { NoticeToast } from '../NoticeToast';
import { PlainPage } from '../PlainPage';
import { reportRenderError } from './reportRenderError';
import { WindowProviders } from './WindowProviders';

/** The root of the window in which a meeting runs. */
export function MeetingWindow() {
  return (
    <WindowProviders onError={reportRenderError}>
      <NoticeToast />
      <PlainPage title="tabs.meetings" />
    </WindowProviders>
  );
}
