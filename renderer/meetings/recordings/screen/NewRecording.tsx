import { Mic } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { Button, Input } from '../../../core/ui';
import { defaultRecordingName } from '../../../store';
import { MeetingRecorder, NoSePuedeGrabar } from '../recorder';
import { RecordingUploader } from '../upload';

/** Begins a recording, with a name or without. */
export function NewRecording() {
  const { t } = useTranslation();
  const [name, setName] = useState('');
  const [isStarting, setStarting] = useState(false);

  const start = async (event: FormEvent) => {
    event.preventDefault();
    setStarting(true);
    try {
      await MeetingRecorder.empezar(name.trim() || defaultRecordingName(Date.now()));
      setName('');
    } catch (error) {
      showErrorNotice(describe(error));
    } finally {
      setStarting(false);
    }
    await RecordingUploader.cargar();
  };

  const describe = (error: unknown) => {
    if (error instanceof NoSePuedeGrabar) {
      if (error.porque === 'sin_permiso') return t('actas.record.noPermission');
      if (error.porque === 'sin_microfono') return t('actas.serverErrors.NO_ARRANCO');
      const isCall = error.loTiene === 'llamada';
      return t(isCall ? 'actas.record.micBusyCall' : 'actas.record.micBusyVoiceNote');
    }
    logger.general.error('[Actas] No se pudo empezar a grabar:', error);
    return t('actas.record.failed');
  };

  return (
    <form className="actas-new" onSubmit={start}>
      <Input
        aria-label={t('actas.record.namePlaceholder')}
        placeholder={t('actas.record.namePlaceholder')}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Button type="submit" variant="primary" isLoading={isStarting}>
        <Mic size={16} />
        {t('actas.record.start')}
      </Button>
      <p>{t('actas.record.keepUsingTheApp')}</p>
    </form>
  );
}
