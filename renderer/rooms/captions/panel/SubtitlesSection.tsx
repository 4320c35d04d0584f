/*
 * Shows whether the subtitles of a meeting are on and lets the person turn them over. The switch
 * follows `estado`, not a state of its own: a press asks `onCambiar` for the opposite, and the
 * switch moves once the caller hands in a new `estado`.
 */
import { Info } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SettingRow, Switch } from '../../../core/ui';
import type { SubtitlesState } from '../subtitlesState';
import './SubtitlesSection.css';

export interface SubtitlesSectionProps {
  estado: SubtitlesState | null;
  onCambiar(on: boolean): Promise<unknown>;
  laReunionTraduce?: boolean;
}

/** Whether what is said in a meeting is written down, and for how long it is kept. */
export function SubtitlesSection({ estado, onCambiar, laReunionTraduce }: SubtitlesSectionProps) {
  const { t } = useTranslation();
  const [isChanging, setIsChanging] = useState(false);
  // Stands after the hooks, which have to run in the same order on each render, also while there
  // is no state yet.
  if (!estado) return null;
  const { subtitulosPuestos, sePuedeCambiar, porQueNo, seGuarda, diasQueVive } = estado;
  // Translation locks the switch only while the subtitles are on. With a translated meeting whose
  // subtitles are off, `sePuedeCambiar` decides as usual.
  const comesWithTranslation = Boolean(laReunionTraduce) && subtitulosPuestos;
  const note = comesWithTranslation
    ? t('call.subtitles.becauseTranslating')
    : porQueNo === 'noEresAdmin' && t('call.subtitles.becauseNotAdmin');

  const change = async () => {
    if (isChanging) return;
    setIsChanging(true);
    try {
      await onCambiar(!subtitulosPuestos);
    } finally {
      // Also after a rejected change, or the switch would stay disabled for good.
      setIsChanging(false);
    }
  };

  return (
    <section className="subtitles-section">
      <SettingRow
        label={<strong>{t('call.subtitles.title')}</strong>}
        control={
          <Switch
            checked={subtitulosPuestos}
            disabled={!sePuedeCambiar || isChanging || comesWithTranslation}
            onChange={change}
          />
        }
      />
      <p>{t('call.subtitles.alwaysVisible')}</p>
      {note && (
        <p className="subtitles-section-note">
          <Info size={14} />
          {note}
        </p>
      )}
      {seGuarda && (
        <p className="subtitles-section-kept">
          {t('call.subtitles.keptDays', { count: diasQueVive })}
        </p>
      )}
    </section>
  );
}
