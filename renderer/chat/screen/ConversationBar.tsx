import { Video } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CallSetupModal, sayThatCallsAreMissing } from '../../calls';
import { useOfferedLanguages } from '../../core/configuration';
import { getLanguageByCodeFromList } from '../../core/constants';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { IconButton } from '../../core/ui';
import { AvatarViewer } from '../../people';
import { ChatHeader } from '../header';
import { useCallLanguageSetup } from './useCallLanguageSetup';
import { useChatCalls } from './useChatCalls';
import type { ShownConversation } from './useShownConversation';

/** Above the messages: who they are with, and the calls to them. */
export function ConversationBar({ conversation }: { conversation: ShownConversation }) {
  const { isGroup, username, contact } = conversation;
  const { t } = useTranslation();
  const user = AuthStore((state) => state.user);
  const languages = useOfferedLanguages();
  const [isPictureShown, setIsPictureShown] = useState(false);
  const ownLanguage =
    getLanguageByCodeFromList(user?.preferredLanguage ?? '', languages) ?? languages[0];
  const callSetup = useCallLanguageSetup({
    defaultCallerLanguage: ownLanguage,
    defaultCalleeLanguage: ownLanguage,
    defaultVoiceGender: user?.voiceGender || 'male',
  });
  const calls = useChatCalls({
    ...conversation,
    languages,
    callSetup,
    onCallError: showErrorNotice,
  });
  const { languageModal } = callSetup;
  const displayName = contact?.displayName || contact?.username || username;

  return (
    <div className="chat-screen-bar">
      <ChatHeader
        {...conversation}
        onBack={calls.handleBack}
        onCallPress={calls.handleCallPress}
        onVideoCallPress={sayThatCallsAreMissing}
        onAvatarPress={() => setIsPictureShown(true)}
      />
      {isGroup && (
        <IconButton label={t('groups.call.groupCall')} size="icon" onClick={sayThatCallsAreMissing}>
          <Video size={20} />
        </IconButton>
      )}
      <AvatarViewer
        visible={isPictureShown && !isGroup}
        avatarUrl={contact?.avatarUrl}
        displayName={displayName}
        onClose={() => setIsPictureShown(false)}
      />
      <CallSetupModal
        {...languageModal}
        username={displayName}
        languages={languages}
        isInitiatingCall={callSetup.isInitiatingCall}
        selectedInputDeviceId={callSetup.selectedInputDeviceId}
        selectedOutputDeviceId={callSetup.selectedOutputDeviceId}
        onInputDeviceChange={callSetup.setSelectedInputDeviceId}
        onOutputDeviceChange={callSetup.setSelectedOutputDeviceId}
        onCallerLanguageChange={callSetup.setCallerLanguage}
        onCalleeLanguageChange={callSetup.setCalleeLanguage}
        onCallerVoiceGenderChange={callSetup.setCallerVoiceGender}
        onConfirm={languageModal.isVideoCall ? sayThatCallsAreMissing : calls.handleConfirmCall}
        onCancel={calls.handleCancelLanguageModal}
      />
    </div>
  );
}
