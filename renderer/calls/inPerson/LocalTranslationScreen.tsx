/*
 * Lets two people set up their devices and languages and then start or stop a session together.
 * The pair of configs lives here; outside a session each render completes it through fillIn and
 * then looks for the first thing that hinders a start. The panels get their part of the pair and
 * write back into it, and the session hook supplies their statuses once people talk. Levels come
 * from the monitoring of both chosen microphones.
 */
import { ArrowLeftRight, Play, RefreshCw, Square } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useOfferedLanguages } from '../../core/configuration';
import { Button, classNames, IconButton, useChangingPlace } from '../../core/ui';
import { type AudioDevices, useAudioDevices } from '../../rooms';
import { LocalTranslationPanel } from './LocalTranslationPanel';
import {
  fillIn,
  findObstacle,
  isConfigured,
  type LocalPersonConfig,
  NOTHING_CHOSEN,
} from './personConfig';
import { useInPersonSession } from './useInPersonSession';
import './LocalTranslationScreen.css';

/** Two people at one computer, each with a microphone and a headset, talk in two languages. */
export function LocalTranslationScreen() {
  const { t } = useTranslation();
  const languages = useOfferedLanguages();
  const devices = useAudioDevices();
  const { inputs, outputs, getSuggestedOutput } = devices;
  // A result of fillIn that is another object is stored while rendering, which makes React render
  // again at once. So fillIn has to return the very same pair when nothing is left to fill in; a
  // fresh array each time would never come to rest.
  const [chosen, setChosen] = useState(NOTHING_CHOSEN);
  const session = useInPersonSession();
  // Whose microphone is pulled out while they talk goes on with it once it is back.
  const people = session.isActive
    ? chosen
    : fillIn(chosen, { languages, inputs, outputs, getSuggestedOutput });
  // Kept: another device in the list doesn't change what somebody already talks into.
  if (people !== chosen) setChosen(people);
  const [one, two] = people;
  // Null when the session can start, otherwise the translation key of the text that is shown below
  // the button.
  const obstacle = findObstacle(people);
  const obstacleId = useId();
  // Two hook calls written out in fixed order, since hooks can't depend on a condition. The index
  // matches that of people.
  const levels = [useLevel(devices, one), useLevel(devices, two)];

  // The one ref sits on both the stop and the start button, of which one at a time is rendered.
  const switchPlace = useChangingPlace<HTMLButtonElement>(session.isActive);
  // The button is already disabled while there is an obstacle; the check here also narrows both
  // configs to the complete type that session.start takes.
  const start = () => {
    if (isConfigured(one) && isConfigured(two)) session.start([one, two]);
  };
  const panelOf = (index: 0 | 1) => {
    // Puts the new config in its place and keeps the other person's as it is. With index 1 the
    // result is [one, config]. The next render sends this pair through fillIn again.
    const set = (config: LocalPersonConfig) =>
      setChosen(index === 0 ? [config, two] : [one, config]);
    return (
      <LocalTranslationPanel
        participantNumber={index === 0 ? 1 : 2}
        config={people[index]}
        other={people[1 - index] as LocalPersonConfig}
        setConfig={set}
        status={session.statuses[index]}
        isSessionActive={session.isActive}
        lockMessage={
          index === 1 && !isConfigured(one)
            ? t('localTranslation.configureFirst', { number: 1 })
            : undefined
        }
        inputs={inputs}
        outputs={outputs}
        audioLevel={levels[index] ?? 0}
        availableLanguages={languages}
      />
    );
  };

  return (
    <main className="in-person">
      <header>
        <h1>{t('localTranslation.title')}</h1>
        <IconButton
          label={t('localTranslation.refreshDevices')}
          disabled={devices.isLoading || session.isActive}
          onClick={devices.refreshDevices}
        >
          <RefreshCw
            size={18}
            className={classNames(devices.isLoading && 'in-person-refreshing')}
          />
        </IconButton>
      </header>
      <div className="in-person-panels">
        {panelOf(0)}
        <ArrowLeftRight size={18} aria-hidden />
        {panelOf(1)}
      </div>
      {session.isActive ? (
        <Button ref={switchPlace} variant="danger" size="lg" onClick={() => session.stop()}>
          <Square size={16} aria-hidden />
          {t('localTranslation.stop')}
        </Button>
      ) : (
        <Button
          ref={switchPlace}
          variant="primary"
          size="lg"
          disabled={obstacle !== null || session.isConnecting}
          aria-describedby={obstacleId}
          onClick={start}
        >
          <Play size={16} aria-hidden />
          {t(session.isConnecting ? 'localTranslation.connecting' : 'localTranslation.start')}
        </Button>
      )}
      {obstacle && !session.isActive && !devices.isLoading && (
        <p id={obstacleId} className="in-person-obstacle">
          {t(obstacle)}
        </p>
      )}
      {session.error && <p role="alert">{session.error}</p>}
    </main>
  );
}

/** Of the person's microphone, from 0 to 100. */
function useLevel(devices: AudioDevices, { inputDeviceId }: LocalPersonConfig): number {
  const { startMonitoring, stopMonitoring, audioLevels } = devices;
  // One that was pulled out has to be opened anew once it is back.
  const isThere = devices.inputs.some(({ deviceId }) => deviceId === inputDeviceId);
  // The cleanup stops the microphone that was being monitored before the next one starts: going
  // from 'mic-1' to 'mic-2' stops the first, then opens the second. The device id is captured, so
  // the cleanup never stops the new one. Both functions have to keep their identity between
  // renders, or monitoring would start over each time.
  useEffect(() => {
    if (!inputDeviceId || !isThere) return;
    void startMonitoring(inputDeviceId);
    return () => stopMonitoring(inputDeviceId);
  }, [inputDeviceId, isThere, startMonitoring, stopMonitoring]);
  // Nothing chosen and nothing measured yet both give 0.
  return (inputDeviceId && audioLevels[inputDeviceId]?.level) || 0;
}
