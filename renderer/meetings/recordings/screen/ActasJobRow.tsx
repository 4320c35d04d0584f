import type { ParseKeys } from 'i18next';
import { Download, ListX } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button, classNames, IconButton } from '../../../core/ui';
import {
  type ActasJob,
  hasLostMinutes,
  type JobRefusal,
  jobStateTextKey,
  jobStepperStep,
  refusalTextKey,
  STEPPER_STEPS,
  type StepperStep,
} from '../jobs';
import './ActasJobRow.css';

interface ActasJobRowProps {
  job: ActasJob;
  /** As the person calls it; absent when the service doesn't know a name either. */
  title: string | undefined;
  /** Somebody has just asked for it. */
  isSought: boolean;
  isDownloading: boolean;
  onDownload(): void;
  onHide(): void;
}

export function ActasJobRow(props: ActasJobRowProps) {
  const { job, title, isSought, isDownloading, onDownload, onHide } = props;
  const { estado, progreso, cuantosHablan = 0, puestoEnLaCola = 0, pasoDelActa, rechazo } = job;
  const { t } = useTranslation();
  const name = title ?? `#${job.id}`;
  const step = jobStepperStep(job);
  const puesto = (job.comprobacion?.enCola ?? 0) + 1;
  const details = [
    estado === 'running' && t('actas.jobs.progress', { percent: progreso }),
    pasoDelActa === 'waiting' &&
      puestoEnLaCola > 0 &&
      t('actas.jobs.queuePosition', { n: puestoEnLaCola }),
    cuantosHablan > 0 && t('actas.jobs.speakers', { count: cuantosHablan }),
  ].filter(Boolean);
  return (
    <li className="actas-job">
      <div className="actas-job-words">
        <h3 dir="auto">{name}</h3>
        <p>
          <span className={`actas-job-${toneOf(job)}`} role="status">
            {t(jobStateTextKey(job), { puesto })}
          </span>
          {details.map((detail) => ` · ${detail}`)}
        </p>
        {estado === 'rejected' && rechazo && <Refusal refusal={rechazo} />}
        {step && <Stepper step={step} />}
      </div>
      {pasoDelActa === 'ready' && (
        <Button
          variant="outline"
          size="sm"
          autoFocus={isSought}
          aria-description={name}
          disabled={isDownloading}
          onClick={onDownload}
        >
          <Download size={16} />
          {t('actas.jobs.download')}
        </Button>
      )}
      <IconButton label={t('actas.jobs.remove')} aria-description={name} onClick={onHide}>
        <ListX size={16} />
      </IconButton>
    </li>
  );
}

function Refusal({ refusal }: { refusal: JobRefusal }) {
  const { t } = useTranslation();
  const words = refusalTextKey(refusal);
  const isKnown = 'key' in words;
  return (
    <p>{isKnown ? t(words.key as ParseKeys, { defaultValue: refusal.motivo }) : words.text}</p>
  );
}

/** The words above it tell the same. */
function Stepper({ step }: { step: StepperStep }) {
  const current = STEPPER_STEPS.indexOf(step);
  return (
    <div className="actas-job-stepper" aria-hidden>
      {STEPPER_STEPS.map((one, index) => (
        <span
          key={one}
          className={classNames(index < current && 'is-past', index === current && 'is-current')}
        />
      ))}
    </div>
  );
}

function toneOf(job: ActasJob): 'moving' | 'ready' | 'trouble' {
  const { estado, fallo, conActa, pasoDelActa } = job;
  if (
    fallo ||
    hasLostMinutes(job) ||
    ['rejected', 'cancelled', 'failed', 'expired'].includes(estado)
  ) {
    return 'trouble';
  }
  return estado === 'done' && (!conActa || pasoDelActa === 'ready') ? 'ready' : 'moving';
}
