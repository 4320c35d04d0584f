import { useEffect, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { useAppConfig } from '../../../core/configuration';
import { logger } from '../../../core/log';
import { Tabs } from '../../../core/ui';
import type { MeetingRecording } from '../../../store';
import { ActasJobsStore } from '../actasJobsStore';
import type { ActasJob } from '../jobs';
import { loadMaxSeconds, MeetingRecorder } from '../recorder';
import { RecordingUploader } from '../upload';
import { JobList } from './JobList';
import { NewRecording } from './NewRecording';
import { RecordingList } from './RecordingList';
import { RecordingStrip } from './RecordingStrip';
import './ActasScreen.css';

const PANEL_ID = 'actas-panel';

/** Records meetings, and shows the way of recordings to their minutes. */
export function ActasScreen() {
  const { t } = useTranslation();
  const [tab, setTab] = useState<'recordings' | 'jobs'>('recordings');
  const [recordings, setRecordings] = useState<MeetingRecording[]>([]);
  const [jobs, setJobs] = useState<ActasJob[]>([]);
  const [soughtId, setSoughtId] = useState<number>();
  const progress = useSyncExternalStore(MeetingRecorder.escuchar, describeProgress);
  const isRecording = progress !== '';

  useEffect(() => RecordingUploader.escuchar(setRecordings), []);
  useEffect(() => {
    const stopHearing = ActasJobsStore.escuchar(setJobs);
    ActasJobsStore.empezarAEscuchar();
    return () => {
      stopHearing();
      ActasJobsStore.dejarDeEscuchar();
    };
  }, []);
  useEffect(takeUpWork, []);
  useLanguagesOfServer();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the running recording is in the list, too
  useEffect(() => void RecordingUploader.cargar(), [progress]);

  const stop = () => {
    MeetingRecorder.parar().catch((error) => {
      logger.general.error('[Actas] No se pudo parar la grabación:', error);
    });
  };

  const showMinutes = (jobId: number) => {
    setSoughtId(jobId);
    setTab('jobs');
    void ActasJobsStore.ensenar(jobId);
  };

  return (
    <div className="actas">
      <header>
        {isRecording && <RecordingStrip onStop={stop} />}
        <Tabs
          className="actas-tabs"
          label={t('tabs.actas')}
          options={[
            { value: 'recordings', label: t('actas.tabs.recordings') },
            { value: 'jobs', label: t('actas.tabs.jobs') },
          ]}
          value={tab}
          onChange={(chosen) => {
            setSoughtId(undefined);
            setTab(chosen);
          }}
          panelId={PANEL_ID}
        />
      </header>
      <div id={PANEL_ID} className="actas-panel" role="tabpanel">
        {tab === 'jobs' && <JobList jobs={jobs} recordings={recordings} soughtId={soughtId} />}
        {/* What is being typed outlives a look at the other tab. */}
        <div className="actas-recordings" hidden={tab !== 'recordings'}>
          {!isRecording && <NewRecording />}
          <RecordingList recordings={recordings} onShowMinutes={showMinutes} />
        </div>
      </div>
    </div>
  );
}

/** Changes with what the list shows of the running recording; empty while there is none. */
function describeProgress(): string {
  const { grabando, pausada, segundos } = MeetingRecorder.comoVa();
  return grabando ? `${pausada} ${Math.floor(segundos / 60)}` : '';
}

function takeUpWork(): void {
  loadMaxSeconds();
  RecordingUploader.retomarLoQueQuedo().catch((error) => {
    logger.general.error('[Actas] No se pudo retomar lo que quedó:', error);
  });
}

/** Without them no minutes can be ordered: a failed request at the start must not decide it. */
function useLanguagesOfServer(): void {
  const { losIdiomasDelServidor, isLoading, retry } = useAppConfig();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each opening of the screen
  useEffect(() => {
    if (!losIdiomasDelServidor && !isLoading) void retry();
  }, []);
}
