import { NoticeToast } from '../NoticeToast';
import { MeetingWindowRoot } from '../screens';
import { reportRenderError } from './reportRenderError';
import { WindowProviders } from './WindowProviders';

export function MeetingWindow() {
  return (
    <WindowProviders onError={reportRenderError}>
      <NoticeToast />
      <MeetingWindowRoot />
    </WindowProviders>
  );
}
