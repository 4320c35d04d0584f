import { Phone, PhoneOff, Sparkles } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { AuthStore } from '../../core/session';
import { Button, classNames, useChangingPlace } from '../../core/ui';
import { isAiCallLanguage } from './aiCallService';
import type { AiCallLine } from './aiCallTranscript';
import { type AiCallControls, useAiCall } from './useAiCall';
import './AiCallPanel.css';

/** A voice call with the assistant, and what both say in it. */
export function AiCallPanel() {
  const { t } = useTranslation();
  const language = AuthStore((state) => state.user?.preferredLanguage);
  const call = useAiCall();
  const { como, porQueNo, loDicho } = call;
  const isOpen = como === 'abriendo' || como === 'hablando';
  const isIdle = como === 'parada';
  const header = useChangingPlace<HTMLElement>(isOpen);
  return (
    <section className="ai-call" aria-labelledby="ai-call-title">
      <header ref={header}>
        <Sparkles size={20} aria-hidden />
        <div>
          <h2 id="ai-call-title">{t('aiCall.title')}</h2>
          <p role="status">{t(subtitleOf(call))}</p>
        </div>
        {isOpen ? (
          <Button variant="danger" onClick={call.colgar}>
            <PhoneOff size={16} aria-hidden />
            {t('aiCall.hangUp')}
          </Button>
        ) : (
          <Button
            variant="success"
            isLoading={como === 'colgando'}
            onClick={() => call.llamar(language)}
          >
            <Phone size={16} aria-hidden />
            {t('aiCall.call')}
          </Button>
        )}
      </header>
      {isIdle && !isAiCallLanguage(language) && <p>{t('aiCall.otherLanguage')}</p>}
      {isIdle && call.seAcaboElTiempo && <p>{t('aiCall.timeUp')}</p>}
      {porQueNo && (
        <p role="alert" className="ai-call-failure">
          {t(`aiCall.failed.${porQueNo}`)}
        </p>
      )}
      {loDicho.length > 0 && <Lines lines={loDicho} />}
    </section>
  );
}

function Lines({ lines }: { lines: readonly AiCallLine[] }) {
  const { t } = useTranslation();
  const list = useRef<HTMLOListElement>(null);
  const { length } = lines;
  useEffect(() => {
    if (length > 0) list.current?.scrollTo({ top: list.current.scrollHeight, behavior: 'smooth' });
  }, [length]);
  return (
    <ol ref={list}>
      {lines.map(({ id, de, texto, idioma }) => (
        <li key={id} className={classNames(de === 'ia' && 'ai-call-tavio')}>
          <span>{t(de === 'ia' ? 'aiCall.tavio' : 'aiCall.you')}</span>
          <p dir="auto" lang={idioma || undefined}>
            {texto}
          </p>
        </li>
      ))}
    </ol>
  );
}

function subtitleOf({ como, laIaHabla }: AiCallControls) {
  if (como === 'abriendo') return 'aiCall.opening';
  if (como !== 'hablando') return 'aiCall.subtitle';
  return laIaHabla ? 'aiCall.speaking' : 'aiCall.listening';
}
