import { PhoneOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { AnswerButton, Badge } from '../../../core/ui';
import { tellDeviceTrouble, useOwnDevices } from '../../../rooms';
import { showLanguagePair, shownName } from '../../widgets';
import { useContactAvatar } from '../useContactAvatar';
import { RingingPage } from './RingingPage';
import type { StartingVideoCallRouteState } from './routes';
import { useStartingVideoCall } from './useStartingVideoCall';

/** Rings at the other side of a video call. */
export function StartingVideoCall() {
  const wanted: Partial<StartingVideoCallRouteState> = useLocation().state ?? {};
  // Who has deleted their account has no name any more. The service says that they can't be called.
  const { userId = '', username = '' } = wanted;
  return <Calling wanted={{ translationEnabled: false, ...wanted, userId, username }} />;
}

function Calling({ wanted }: { wanted: StartingVideoCallRouteState }) {
  const { userId, username, translationEnabled, sourceLanguage, targetLanguage } = wanted;
  const { t } = useTranslation();
  const isNew = !wanted.isReturn;
  const { devices, isOn } = useOwnDevices({ microphone: isNew, camera: isNew }, tellDeviceTrouble);
  const contactAvatar = useContactAvatar(userId, username);
  const avatarUrl = wanted.avatarUrl ?? contactAvatar;
  const call = useStartingVideoCall(
    { ...wanted, avatarUrl },
    { initialMicEnabled: isOn.microphone, initialCameraEnabled: isOn.camera },
  );
  const isPairShown = showLanguagePair(translationEnabled, sourceLanguage, targetLanguage);
  return (
    <RingingPage
      title={t('incomingCall.videoCall')}
      username={shownName(username)}
      avatarUrl={avatarUrl}
      status={t(call.hasFailed ? 'call.callEnded' : 'videoCall.calling')}
      isOver={call.hasFailed}
      microphoneEnabled={isOn.microphone}
      cameraEnabled={isOn.camera}
      onToggleMicrophone={() => devices.press('microphone')}
      onToggleCamera={() => devices.press('camera')}
      isBusy={call.isCancelled}
      badge={
        translationEnabled && (
          <Badge variant="translation">
            {t('call.translationActive')}
            {isPairShown && ` ${sourceLanguage} → ${targetLanguage}`.toUpperCase()}
          </Badge>
        )
      }
      after={
        <AnswerButton
          label={t('call.endCall')}
          variant="danger"
          disabled={call.hasFailed}
          isLoading={call.isCancelled && !call.hasFailed}
          onClick={call.cancel}
        >
          <PhoneOff size={24} />
        </AnswerButton>
      }
    />
  );
}
