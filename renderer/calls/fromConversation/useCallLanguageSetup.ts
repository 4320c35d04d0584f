/*
 * Holds what is chosen before a call: the languages, voice and kind of call in one object, the
 * devices, and whether a dialog is open or a call is being placed. Opening the language dialog
 * records the codes it starts with; a proposal for the callee that comes later is compared with
 * that record. Nothing here places a call.
 */
import { useMemo, useRef, useState } from 'react';
import type { Language } from '../../core/constants';

interface CallDefaults {
  defaultCallerLanguage: Language | undefined;
  defaultCalleeLanguage: Language | undefined;
  defaultVoiceGender: string;
}

export interface LanguageModal {
  visible: boolean;
  callerLanguage?: Language;
  calleeLanguage?: Language;
  callerVoiceGender: string;
  isVideoCall: boolean;
}

export type CallSetup = ReturnType<typeof useCallLanguageSetup>;

/** What the person chooses before a call. */
export function useCallLanguageSetup(defaults: CallDefaults) {
  // The defaults are read on the first render only; later ones don't replace what is in the state.
  const [languageModal, setLanguageModal] = useState<LanguageModal>({
    visible: false,
    callerLanguage: defaults.defaultCallerLanguage,
    calleeLanguage: defaults.defaultCalleeLanguage,
    callerVoiceGender: defaults.defaultVoiceGender,
    isVideoCall: false,
  });
  const [isInitiatingCall, setIsInitiatingCall] = useState(false);
  const [selectedInputDeviceId, setSelectedInputDeviceId] = useState<string | null>(null);
  const [selectedOutputDeviceId, setSelectedOutputDeviceId] = useState<string | null>(null);
  const [groupCallModalVisible, setGroupCallModalVisible] = useState(false);
  /** The codes that the dialog proposed. */
  const idiomasComoVenian = useRef({ caller: '', callee: '' });

  // The empty dependency list keeps these functions the same across renders. That works because
  // they touch only setters and the ref, and no value from a render.
  const actions = useMemo(() => {
    const change = (changes: Partial<LanguageModal>) =>
      setLanguageModal((now) => ({ ...now, ...changes }));
    return {
      /** Takes the place of the first proposal, but not of what the person has chosen since. */
      proposeCalleeLanguage(calleeLanguage: Language): void {
        // Read before the ref is overwritten, since the updater below may run later. If the dialog
        // opened with Spanish and French is proposed, Spanish becomes French; if the person has
        // picked English meanwhile, English stays. The record becomes French in both cases.
        const before = idiomasComoVenian.current.callee;
        idiomasComoVenian.current = { ...idiomasComoVenian.current, callee: calleeLanguage.code };
        setLanguageModal((now) =>
          now.calleeLanguage?.code === before ? { ...now, calleeLanguage } : now,
        );
      },
      // Languages and voice stay for the next opening; only the kind of call goes back to audio.
      closeLanguageModal: () => change({ visible: false, isVideoCall: false }),
      setCallerLanguage: (callerLanguage: Language) => change({ callerLanguage }),
      setCalleeLanguage: (calleeLanguage: Language) => change({ calleeLanguage }),
      setCallerVoiceGender: (callerVoiceGender: string) => change({ callerVoiceGender }),
      openGroupCallModal: () => setGroupCallModalVisible(true),
      closeGroupCallModal: () => setGroupCallModalVisible(false),
      losIdiomasComoVenian: () => idiomasComoVenian.current,
    };
  }, []);

  return {
    ...actions,
    languageModal,
    // Not among the actions above, as it needs the languageModal of the current render. Without a
    // callee language it keeps the previous one.
    openLanguageModal(call: { calleeLanguage?: Language; isVideoCall: boolean }) {
      const calleeLanguage = call.calleeLanguage ?? languageModal.calleeLanguage;
      idiomasComoVenian.current = {
        caller: languageModal.callerLanguage?.code ?? '',
        callee: calleeLanguage?.code ?? '',
      };
      const { isVideoCall } = call;
      setLanguageModal({ ...languageModal, calleeLanguage, isVideoCall, visible: true });
    },
    isInitiatingCall,
    setIsInitiatingCall,
    selectedInputDeviceId,
    setSelectedInputDeviceId,
    selectedOutputDeviceId,
    setSelectedOutputDeviceId,
    groupCallModalVisible,
  };
}
