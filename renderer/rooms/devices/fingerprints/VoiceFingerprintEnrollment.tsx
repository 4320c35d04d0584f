/*
 * Leads the person through a dialog in steps: a name, a recording, the processing and a short
 * confirmation. The outer component holds the step, the name and the error, while `RecordStep`
 * runs the recorder and hands up a promise of the audio. `save` awaits it and gives it to the
 * store with the name; a failure leads back to recording with its reason shown. The recorder is a
 * service shared beyond the component, so the recording step has to release it when it goes away.
 */
import { CircleCheck, Mic, MicOff } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../../core/log';
import { Button, Dialog, IconButton, Input, Spinner } from '../../../core/ui';
import { VoiceFingerprintService as service } from './fingerprintService';
import { messageOf, VoiceFingerprintStore } from './fingerprintStore';
import './fingerprints.css';

interface VoiceFingerprintEnrollmentProps {
  onClose(): void;
  /** Before `onClose`, once there is a new fingerprint. */
  onSuccess?(): void;
}

type Step = 'name' | 'record' | 'processing' | 'done';

const RECORDING_SECONDS = 10;
const TICK_MS = 100;
const DONE_SHOWN_MS = 1500;

/** Lets the person name and record their voice. */
export function VoiceFingerprintEnrollment(props: VoiceFingerprintEnrollmentProps) {
  const { onClose, onSuccess } = props;
  const { t } = useTranslation();
  const [step, setStep] = useState<Step>('name');
  const [name, setName] = useState('');
  const [error, setError] = useState('');
  // Trimmed for this check only; the name is handed on as it was typed.
  const hasName = name.trim() !== '';

  // Takes the promise rather than the audio, so the processing step shows while the recorder
  // finishes, and a failure to stop ends in the same catch as a failure to save.
  const save = async (recording: Promise<Blob>) => {
    setStep('processing');
    const { createFingerprint } = VoiceFingerprintStore.getState();
    let reason: string | null;
    try {
      if (await createFingerprint(await recording, name)) return setStep('done');
      // Fetched again, because the state read above dates from before the call.
      reason = VoiceFingerprintStore.getState().error;
    } catch (failure) {
      logger.audio.error('[Enrollment] Error stopping recording:', failure);
      reason = messageOf(failure);
    }
    // An empty reason gets the general text as well, not only a missing one.
    setError(reason || t('voiceFingerprint.enrollment.error'));
    setStep('record');
  };
  useEffect(() => {
    if (step !== 'done') return;
    // The wait starts over when either callback changes identity, so a parent should pass stable
    // functions. Unmounting cancels it.
    const timer = setTimeout(() => {
      onSuccess?.();
      onClose();
    }, DONE_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [step, onSuccess, onClose]);

  // The submit button stands outside the form and is tied to it by the id "fingerprint-name".
  // Without `preventDefault` the browser would submit the form itself and reload the page.
  const goOn = (event: FormEvent) => {
    event.preventDefault();
    if (hasName) setStep('record');
  };
  return (
    <Dialog
      title={t('voiceFingerprint.enrollment.title')}
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.close')}
          </Button>
          {step === 'name' && (
            <Button variant="primary" type="submit" form="fingerprint-name" disabled={!hasName}>
              {t('common.next')}
            </Button>
          )}
        </>
      }
    >
      {step === 'name' && (
        <form id="fingerprint-name" onSubmit={goOn}>
          <p>{t('voiceFingerprint.description')}</p>
          <Input
            autoFocus
            className="fingerprint-name"
            placeholder={t('voiceFingerprint.enrollment.namePlaceholder')}
            aria-label={t('voiceFingerprint.enrollment.namePlaceholder')}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
        </form>
      )}
      {step === 'record' && <RecordStep error={error} onError={setError} onRecorded={save} />}
      {step === 'processing' && (
        <div className="fingerprint-step" role="status">
          <Spinner size={28} label="" />
          {t('voiceFingerprint.enrollment.processing')}
        </div>
      )}
      {step === 'done' && (
        <div className="fingerprint-step" role="status">
          <CircleCheck size={28} className="fingerprint-done" />
          {t('voiceFingerprint.enrollment.success')}
        </div>
      )}
    </Dialog>
  );
}

interface RecordStepProps {
  /**
   * Held by the parent, because this step is unmounted during processing and would lose the reason
   * for a failure.
   */
  error: string;
  onError(text: string): void;
  onRecorded(recording: Promise<Blob>): void;
}

/** A text to read aloud, and the button that records it. */
function RecordStep({ error, onError, onRecorded }: RecordStepProps) {
  const { t } = useTranslation();
  /** From 0 to 1; null while nothing records. */
  const [progress, setProgress] = useState<number | null>(null);
  // In a ref, so that `stop` and the cleanup reach the current timer whichever render they come
  // from.
  const timer = useRef<ReturnType<typeof setInterval>>(undefined);
  const [isStarting, setIsStarting] = useState(false);
  const isRecording = progress !== null;

  // Runs on unmounting only. It covers a dialog closed in the middle of a recording, and also the
  // move to processing; by then `stop` has already asked for the audio.
  useEffect(
    () => () => {
      clearInterval(timer.current);
      service.cancelRecording();
    },
    [],
  );

  const stop = () => {
    // Comes first, so that no further tick can stop the same recording a second time.
    clearInterval(timer.current);
    // This step may stay, when there is nothing to save.
    setProgress(null);
    onRecorded(service.stopRecording());
  };

  const start = async () => {
    onError('');
    setIsStarting(true);
    try {
      await service.startRecording();
    } catch (failure) {
      logger.audio.error('[Enrollment] Error starting recording:', failure);
      // The `finally` below still runs, so the button stops loading; progress stays null and the
      // person can try again.
      return onError(t('voiceFingerprint.enrollment.error'));
    } finally {
      setIsStarting(false);
    }
    // Zero, unlike null, counts as recording: from here on the button stops instead of starting.
    setProgress(0);
    // Time is measured rather than ticks counted, since intervals can run late. This clock also
    // ignores changes to the system time.
    const startedAt = performance.now();
    timer.current = setInterval(() => {
      const seconds = (performance.now() - startedAt) / 1000;
      setProgress(Math.min(seconds / RECORDING_SECONDS, 1));
      // Also ends when the service has stopped recording by itself. The timer keeps the `stop` of
      // the render in which recording began, which is fine because the name can't change during
      // this step.
      if (seconds >= RECORDING_SECONDS || !service.isRecording()) stop();
    }, TICK_MS);
  };

  // Rounded up: after 2.5 seconds progress is 0.25, 7.5 seconds remain and 8 is shown. Before the
  // start it gives the full 10.
  const seconds = Math.ceil(RECORDING_SECONDS * (1 - (progress ?? 0)));
  const hint = isRecording
    ? t('voiceFingerprint.enrollment.timeRemaining', { seconds })
    : t('voiceFingerprint.enrollment.tapToStart');
  return (
    <>
      <p>{t('voiceFingerprint.enrollment.instruction')}</p>
      <blockquote className="fingerprint-passage">
        “{t('voiceFingerprint.enrollment.readingText')}”
      </blockquote>
      <div className="fingerprint-step">
        <div className="fingerprint-progress" style={{ '--progress': progress ?? 0 } as object}>
          <IconButton
            label={hint}
            variant={isRecording ? 'danger' : 'primary'}
            size="icon-xl"
            isLoading={isStarting}
            onClick={isRecording ? stop : start}
          >
            {isRecording ? <MicOff size={24} /> : <Mic size={24} />}
          </IconButton>
        </div>
        <span>{hint}</span>
        {error && (
          <p className="fingerprint-error" role="alert">
            {error}
          </p>
        )}
      </div>
    </>
  );
}
