import { ScrollText } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { Button, EmptyState, FailedState, Spinner } from '../../../core/ui';
import { type MeetingRecording, watchAccount } from '../../../store';
import { ActasJobsStore } from '../actasJobsStore';
import { type ActasJob, downloadJobResult, FalloDelServidor } from '../jobs';
import { jobFileName } from '../upload';
import { ActasJobRow } from './ActasJobRow';

interface JobListProps {
  jobs: ActasJob[];
  recordings: MeetingRecording[];
  /** Whose minutes somebody has just asked for. */
  soughtId: number | undefined;
}

/** The minutes that the person ordered, on whatever computer. */
export function JobList({ jobs, recordings, soughtId }: JobListProps) {
  const { t } = useTranslation();
  const [downloading, setDownloading] = useState<number | null>(null);
  const [isLoading, setLoading] = useState(false);

  const download = async (id: number, title: string | undefined) => {
    const isSameAccount = watchAccount();
    setDownloading(id);
    try {
      await saveMinutes(id, title);
    } catch (error) {
      if (!isSameAccount()) return;
      logger.general.warn('[Actas] No se pudo bajar el acta:', error);
      showErrorNotice(t('actas.acta.downloadFailed'));
    } finally {
      setDownloading(null);
    }
  };

  const load = async (how: () => Promise<void>) => {
    setLoading(true);
    await how();
    setLoading(false);
  };

  // All that were read so far may be hidden, with older ones behind them.
  if (jobs.length === 0 && !ActasJobsStore.hayMas()) {
    const reading = ActasJobsStore.comoFueLaLectura();
    const icon = <ScrollText size={28} />;
    if (reading === 'pendiente') return <Spinner size={24} />;
    if (reading === 'hecha') return <EmptyState icon={icon}>{t('actas.jobs.empty')}</EmptyState>;
    const retry = () => void load(ActasJobsStore.resincronizar);
    return (
      <FailedState icon={icon} onRetry={retry} isRetrying={isLoading}>
        {t('bloqueos.error')}
      </FailedState>
    );
  }
  return (
    <>
      <ul className="actas-list">
        {jobs.map((job) => {
          const title = recordingOf(job, recordings)?.nombre ?? job.nombre?.replace(/\.\w+$/, '');
          return (
            <ActasJobRow
              key={job.id}
              job={job}
              title={title}
              isSought={soughtId === job.id}
              isDownloading={downloading === job.id}
              onDownload={() => void download(job.id, title)}
              onHide={() => ActasJobsStore.esconder(job.id)}
            />
          );
        })}
      </ul>
      {ActasJobsStore.hayMas() && (
        <Button
          variant="outline"
          size="sm"
          disabled={isLoading}
          onClick={() => load(ActasJobsStore.traerMas)}
        >
          {t('actas.jobs.loadMore')}
        </Button>
      )}
    </>
  );
}

/** Also when the recording has forgotten its job, of which nothing came: then its name must do. */
function recordingOf(
  { id, nombre }: ActasJob,
  recordings: MeetingRecording[],
): MeetingRecording | undefined {
  const ordered = recordings.find(({ trabajoId }) => trabajoId === id);
  if (ordered) return ordered;
  const [first, ...others] = recordings.filter((recording) => jobFileName(recording) === nombre);
  return others.length === 0 ? first : undefined;
}

/** Some systems take fewer signs than others. */
function minutesFileName(title: string, nameOfService: string): string {
  return jobFileName({ nombre: title.replace(/[:*?"<>|]+/g, '-'), ruta: nameOfService });
}

/** Not every service writes a PDF, nor for every language. */
async function saveMinutes(id: number, title: string | undefined): Promise<void> {
  const isSameAccount = watchAccount();
  const minutes = await downloadJobResult(id, 'acta.pdf').catch((error) => {
    const hasNoPdf = error instanceof FalloDelServidor && [400, 404].includes(error.estado);
    if (!hasNoPdf) throw error;
    return downloadJobResult(id, 'acta.md');
  });
  // The next person would be offered somebody else's.
  if (!isSameAccount()) return;
  const name = title ? minutesFileName(title, minutes.nombre) : minutes.nombre;
  const answer = await desktopApi.actas.guardarElActa(minutes.base64, name);
  if (!answer.success && !answer.canceled) throw new Error(answer.error);
}
