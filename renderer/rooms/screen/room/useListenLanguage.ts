import { useRef, useState } from 'react';
import { logger } from '../../../core/log';
import { useLatest } from '../../session';
import type { RoomViewProps } from './roomViewProps';

/** In which language the person listens, and how that changes inside the room. */
export function useListenLanguage(props: RoomViewProps) {
  const [chosen, setChosen] = useState('');
  const [isRejected, setIsRejected] = useState(false);
  /** Of the chosen ones, the last that the service took. */
  const accepted = useRef('');
  const language = chosen || props.session.listenLanguage || props.listenLanguage;
  const latest = useLatest(language);

  const change = async (wanted: string) => {
    if (wanted === language) return;
    setIsRejected(false);
    setChosen(wanted);
    try {
      await props.onListenLanguageChange(wanted);
      accepted.current = wanted;
    } catch (error) {
      logger.call.warn('[Sala] No se pudo cambiar el idioma de escucha:', error);
      if (latest.current !== wanted) return;
      setChosen(accepted.current);
      setIsRejected(true);
    }
  };

  return { language, change, isRejected, dismissRejection: () => setIsRejected(false) };
}
