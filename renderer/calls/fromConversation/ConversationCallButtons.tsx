/*
 * Puts the call buttons into a conversation and mounts the setup dialog that belongs to them.
 * useCallLanguageSetup holds what is chosen, useChatCalls gets that same object and returns the
 * press, confirm and cancel handlers, and the dialogs read the state back from it. A group has a
 * single video button and its own dialog; a conversation with one person has an audio and a video
 * button that share one dialog.
 */
import { Phone, Video } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ConversationCallsProps } from '../../chat';
import { useOfferedLanguages } from '../../core/configuration';
import { getLanguageByCodeFromList } from '../../core/constants';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { classNames, IconButton } from '../../core/ui';
import { CallSetupModal } from './CallSetupModal';
import { GroupCallSetupModal } from './GroupCallSetupModal';
import { useCallLanguageSetup } from './useCallLanguageSetup';
import { useChatCalls } from './useChatCalls';
import './ConversationCallButtons.css';

/** The calls that a conversation offers, and what is chosen before one begins. */
export function ConversationCallButtons(props: ConversationCallsProps) {
  const { isGroup, username, contact, sugerirLlamada } = props;
  const { t } = useTranslation();
  const user = AuthStore((state) => state.user);
  const languages = useOfferedLanguages();
  // Falls back to the first offered language when the preferred one isn't found. With an empty
  // list it is undefined, and CallSetupModal renders nothing while a language is missing.
  const ownLanguage =
    getLanguageByCodeFromList(user?.preferredLanguage ?? '', languages) ?? languages[0];
  // Both sides start with the user's own language, so a call counts as untranslated until one side
  // gets another. An unset voice gender becomes 'male'.
  const callSetup = useCallLanguageSetup({
    defaultCallerLanguage: ownLanguage,
    defaultCalleeLanguage: ownLanguage,
    defaultVoiceGender: user?.voiceGender || 'male',
  });
  const calls = useChatCalls({ ...props, languages, callSetup, onCallError: showErrorNotice });
  const { languageModal } = callSetup;
  // Marks at most one button: 'video' gives the class to the video button, undefined to neither.
  const isSuggested = (kind: 'audio' | 'video') =>
    classNames(sugerirLlamada === kind && 'conversation-call-suggested');

  // Has to come after the hooks above, whose order must stay the same if isGroup changes between
  // renders.
  if (isGroup) {
    return (
      <>
        <IconButton
          label={t('groups.call.groupCall')}
          size="icon"
          onClick={calls.handleGroupCallPress}
        >
          <Video size={20} />
        </IconButton>
        <GroupCallSetupModal
          visible={callSetup.groupCallModalVisible}
          groupName={username}
          onConfirm={calls.handleConfirmGroupCall}
          onCancel={calls.handleCancelGroupCallModal}
        />
      </>
    );
  }
  // The name is taken with || so that an empty display name also falls through to the contact's
  // username, and from there to the username prop.
  return (
    <>
      <IconButton
        label={t('chat.call')}
        size="icon"
        className={isSuggested('audio')}
        onClick={calls.handleCallPress}
      >
        <Phone size={19} />
      </IconButton>
      <IconButton
        label={t('chat.videoCall')}
        size="icon"
        className={isSuggested('video')}
        onClick={calls.handleVideoCallPress}
      >
        <Video size={20} />
      </IconButton>
      <CallSetupModal
        {...languageModal}
        username={contact?.displayName || contact?.username || username}
        languages={languages}
        isInitiatingCall={callSetup.isInitiatingCall}
        selectedInputDeviceId={callSetup.selectedInputDeviceId}
        selectedOutputDeviceId={callSetup.selectedOutputDeviceId}
        onInputDeviceChange={callSetup.setSelectedInputDeviceId}
        onOutputDeviceChange={callSetup.setSelectedOutputDeviceId}
        onCallerLanguageChange={callSetup.setCallerLanguage}
        onCalleeLanguageChange={callSetup.setCalleeLanguage}
        onCallerVoiceGenderChange={callSetup.setCallerVoiceGender}
        onConfirm={
          languageModal.isVideoCall ? calls.handleConfirmVideoCall : calls.handleConfirmCall
        }
        onCancel={calls.handleCancelLanguageModal}
      />
    </>
  );
}
