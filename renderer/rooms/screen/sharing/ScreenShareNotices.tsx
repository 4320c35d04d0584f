import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';
import { ScreenSharePicker } from './ScreenSharePicker';
import type { ScreenShare } from './useScreenShare';

/** Over a room: what the person can share, or why that isn't seen. */
export function ScreenShareNotices({ share }: { share: ScreenShare }) {
  const { t } = useTranslation();
  return (
    <>
      {share.picking && (
        <ScreenSharePicker
          sources={share.sources}
          loading={share.loadingSources}
          onPick={share.pick}
          onCancel={share.cancel}
        />
      )}
      {share.problem && (
        <div className="room-notice" role="alert">
          {t(
            share.problem === 'failed'
              ? 'call.screenShare.failed'
              : 'call.screenShare.noPermission',
          )}
          {share.problem === 'no-permission' && (
            <Button size="sm" onClick={share.openSettings}>
              {t('call.screenShare.openSettings')}
            </Button>
          )}
          <Button size="sm" onClick={share.dismissProblem}>
            {t('common.close')}
          </Button>
        </div>
      )}
    </>
  );
}
