/*
 * Shows one person's half of the in-person screen. The panel holds no choices itself: the config
 * comes in through the props, and each field sends a whole changed copy back through setConfig.
 * Before a session the set-up fields are in use; during one they are disabled and hidden, while
 * language, level and mute button appear beside them. Muting goes to the desktop bridge, and the
 * button changes once a new status arrives through the props.
 */
import type { TFunction } from 'i18next';
import { Mic, MicOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ParticipantStatus } from '../../../bridge';
import type { Language } from '../../core/constants';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { classNames, IconButton } from '../../core/ui';
import type { AudioDevice } from '../../rooms';
import { AudioLevelBar } from './AudioLevelBar';
import type { LocalPersonConfig } from './personConfig';
import { DeviceSelect, LocalLanguageSelect, VoiceGenderToggle } from './personFields';

export interface LocalTranslationPanelProps {
  /**
   * Counts from 1, unlike the index of the pair in the screen. It goes into the heading, the class
   * name and the mute command.
   */
  participantNumber: 1 | 2;
  config: LocalPersonConfig;
  /**
   * Replaces the whole config, so a caller that changes one field has to spread the others in.
   */
  setConfig(config: LocalPersonConfig): void;
  /**
   * Read for what this person may no longer pick: the other's two devices and their language.
   */
  other: LocalPersonConfig;
  /**
   * Read only while isSessionActive holds; before that the header shows the lock message or the
   * language instead.
   */
  status: ParticipantStatus;
  isSessionActive: boolean;
  /** Why nothing can be chosen yet. */
  lockMessage?: string;
  inputs: readonly AudioDevice[];
  outputs: readonly AudioDevice[];
  /** From 0 to 100. */
  audioLevel: number;
  availableLanguages: readonly Language[];
}

/** One of the two people: what they take part with, or how they are doing. */
export function LocalTranslationPanel(props: LocalTranslationPanelProps) {
  const { participantNumber, config, status, isSessionActive } = props;
  const { t } = useTranslation();
  const name = t('localTranslation.person', { number: participantNumber });
  // A person without a language still gets a line of text, so the header doesn't collapse before
  // anything is chosen.
  const languageName = config.language?.name ?? t('localTranslation.noLanguage');
  return (
    <section className={`in-person-panel in-person-${participantNumber}`} aria-label={name}>
      <header>
        <h2>{name}</h2>
        {isSessionActive ? (
          <p role="status" className={`in-person-status in-person-${status.status}`}>
            {participantStatusText(status.status, t)}
          </p>
        ) : (
          <p>{props.lockMessage ?? languageName}</p>
        )}
      </header>
      <div className="in-person-body">
        <SetUp {...props} />
        {isSessionActive && (
          <div className="in-person-live">
            <p className="in-person-language">{languageName}</p>
            <AudioLevelBar level={status.isMuted ? 0 : props.audioLevel} />
            <MuteButton participantNumber={participantNumber} isMuted={status.isMuted} />
          </div>
        )}
      </div>
    </section>
  );
}

/** Keeps its room while the session runs, so that start and stop share one place. */
function SetUp(props: LocalTranslationPanelProps) {
  const { config, setConfig, other, lockMessage, inputs, outputs, isSessionActive } = props;
  // Leaves out both devices of the other person, whichever list is filtered. If the other one
  // listens through 'headset-2', that id is missing from the inputs here as well as from the
  // outputs. The full list is passed along next to this one, so the select knows both what exists
  // and what may be picked.
  const offered = (devices: readonly AudioDevice[]) =>
    devices.filter(
      ({ deviceId }) => deviceId !== other.inputDeviceId && deviceId !== other.outputDeviceId,
    );
  return (
    <fieldset
      disabled={lockMessage !== undefined || isSessionActive}
      className={classNames('in-person-setup', isSessionActive && 'in-person-setup-hidden')}
    >
      <div>
        <DeviceSelect
          type="input"
          value={config.inputDeviceId}
          devices={inputs}
          availableDevices={offered(inputs)}
          onChange={(inputDeviceId) => setConfig({ ...config, inputDeviceId })}
        />
        <AudioLevelBar level={props.audioLevel} />
      </div>
      <DeviceSelect
        type="output"
        value={config.outputDeviceId}
        devices={outputs}
        availableDevices={offered(outputs)}
        onChange={(outputDeviceId) => setConfig({ ...config, outputDeviceId })}
      />
      <LocalLanguageSelect
        value={config.language}
        availableLanguages={props.availableLanguages}
        otherLanguage={other.language}
        onChange={(language) => setConfig({ ...config, language })}
      />
      <VoiceGenderToggle
        value={config.voiceGender}
        onChange={(voiceGender) => setConfig({ ...config, voiceGender })}
      />
    </fieldset>
  );
}

/** What it changes shows with the next status of the person's window. */
function MuteButton({
  participantNumber,
  isMuted,
}: {
  participantNumber: 1 | 2;
  isMuted: boolean;
}) {
  const { t } = useTranslation();
  // Sends a toggle, not a wished state, and changes nothing here. Until the next status arrives
  // the label still names the old action, and a second click would send a second toggle. Without
  // the desktop bridge a click does nothing.
  const toggle = () => {
    if (hasDesktop())
      void desktopApi.localTranslationWindow.toggleParticipantMute(participantNumber);
  };
  // Names what a click will do, not how things stand: a muted person reads the text for unmuting.
  // The icon and the data-device value show the present state.
  const label = t(
    isMuted ? 'localTranslation.unmuteParticipant' : 'localTranslation.muteParticipant',
  );
  return (
    <div className="in-person-mute">
      <IconButton
        label={label}
        variant={isMuted ? 'danger' : 'success'}
        data-device={isMuted ? 'off' : 'on'}
        onClick={toggle}
      >
        {isMuted ? <MicOff size={28} /> : <Mic size={28} />}
      </IconButton>
      <span aria-hidden>{label}</span>
    </div>
  );
}

/**
 * The table is typed by plain strings, so a status that has no entry is shown as its raw word and
 * not as an empty line.
 */
function participantStatusText(status: ParticipantStatus['status'], t: TFunction): string {
  const texts: Record<string, string> = {
    connected: t('localTranslation.statusConnected'),
    connecting: t('localTranslation.statusConnecting'),
    reconnecting: t('localTranslation.statusReconnecting'),
    disconnected: t('localTranslation.statusDisconnected'),
  };
  return texts[status] ?? status;
}
