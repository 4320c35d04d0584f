import { AudioLines } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAppConfig } from '../../../core/configuration';
import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { ConfirmDialog, EmptyState } from '../../../core/ui';
import { type ActasOrder, GrabacionesDatabase, type MeetingRecording } from '../../../store';
import { FalloDelServidor } from '../jobs';
import { AudioGone, isRetryableFailure, RecordingUploader } from '../upload';
import { ActasLanguagesDialog } from './ActasLanguagesDialog';
import { RecordingListRow } from './RecordingListRow';
import { failureText, recordingMinutes, serverActasLanguages } from './texts';
import { useGoneAudio } from './useGoneAudio';
import { usePlayback } from './usePlayback';

interface RecordingListProps {
  recordings: MeetingRecording[];
  onShowMinutes(jobId: number): void;
}

/** The recordings on this computer, with all that can be done with them. */
export function RecordingList({ recordings, onShowMinutes }: RecordingListProps) {
  const { t } = useTranslation();
  const { losIdiomasDelServidor, retry: readLanguages } = useAppConfig();
  const { playback, stop, toggle } = usePlayback();
  const gone = useGoneAudio(recordings);
  const [ordering, setOrdering] = useState<MeetingRecording | null>(null);
  const [deleting, setDeleting] = useState<MeetingRecording | null>(null);

  const saveNote = async (id: number, text: string) => {
    try {
      await GrabacionesDatabase.apuntarLaNota(id, text);
    } catch (error) {
      logger.general.error('[Actas] No se pudo guardar la nota:', error);
      return false;
    }
    await RecordingUploader.cargar();
    return true;
  };

  const retryOrOrder = (recording: MeetingRecording) => {
    const hasJob = recording.estado === 'fallida' && recording.trabajoId !== undefined;
    if (hasJob && isRetryableFailure(recording)) {
      void RecordingUploader.volverAComprobarlo(recording.id);
    } else {
      if (!losIdiomasDelServidor) void readLanguages();
      setOrdering(recording);
    }
  };

  const order = async (choice: Pick<ActasOrder, 'idiomas' | 'idiomaDelActa'>) => {
    setOrdering(null);
    if (!ordering) return;
    try {
      await RecordingUploader.encargar(ordering.id, { ...choice, conActa: true });
    } catch (error) {
      logger.general.warn('[Actas] No se pudo encargar el acta:', error);
      if (error instanceof AudioGone) showErrorNotice(t('actas.list.audioGone'));
      else if (error instanceof FalloDelServidor && error.codigo !== 'SIN_RED') {
        showErrorNotice(failureText(error.codigo, t));
      } else showErrorNotice(t('actas.jobs.acta.notOrdered'));
    }
  };

  const remove = async ({ id, ruta }: MeetingRecording) => {
    setDeleting(null);
    if (playback.phase !== 'silent' && playback.id === id) stop();
    try {
      const answer = await desktopApi.actas.borrar(ruta);
      if (!answer.success) throw new Error(answer.error);
      await GrabacionesDatabase.olvidar(id);
    } catch (error) {
      logger.general.error('[Actas] No se pudo borrar la grabación:', error);
    }
    await RecordingUploader.cargar();
  };

  if (recordings.length === 0) {
    return (
      <EmptyState icon={<AudioLines size={28} />}>
        {t('actas.list.empty')}
        <br />
        {t('actas.list.emptyHint')}
      </EmptyState>
    );
  }
  const wasOrdered = deleting?.estado === 'encargada' || deleting?.estado === 'lista';
  return (
    <>
      <ul className="actas-list">
        {recordings.map((recording) => {
          const isCurrent = playback.phase !== 'silent' && playback.id === recording.id;
          return (
            <RecordingListRow
              key={recording.id}
              recording={recording}
              isUploading={RecordingUploader.estaSubiendo(recording.id)}
              isOrdering={RecordingUploader.estaEncargando(recording.id)}
              isAudioGone={gone.has(recording.id)}
              isLoading={isCurrent && playback.phase === 'loading'}
              audioUrl={isCurrent && playback.phase === 'playing' ? playback.url : undefined}
              onTogglePlay={() => toggle(recording)}
              onSaveNote={(text) => saveNote(recording.id, text)}
              onResume={() => void RecordingUploader.seguir(recording.id)}
              onOrder={() => retryOrOrder(recording)}
              onDelete={() => setDeleting(recording)}
              onShowMinutes={onShowMinutes}
            />
          );
        })}
      </ul>
      <ActasLanguagesDialog
        visible={ordering !== null}
        losQueAdmiteElServidor={serverActasLanguages(losIdiomasDelServidor)}
        conActa
        minutos={ordering ? recordingMinutes(ordering) : 0}
        onCancel={() => setOrdering(null)}
        onConfirm={order}
      />
      <ConfirmDialog
        visible={deleting !== null}
        type="error"
        title={t('actas.list.deleteTitle')}
        message={t(wasOrdered ? 'actas.list.deleteBodyOrdered' : 'actas.list.deleteBody')}
        confirmText={t('actas.list.delete')}
        onConfirm={() => deleting && void remove(deleting)}
        onCancel={() => setDeleting(null)}
      />
    </>
  );
}
