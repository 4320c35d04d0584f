import { useEffect, useRef } from 'react';
import { useLinkPreviewDraft } from '../previews';

const PAUSE_MS = 500;

/** The page behind the first address in a text, once its writer pauses. */
export function useLinkPreview() {
  const { preview, cargando, mira, limpia } = useLinkPreviewDraft();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  return {
    preview,
    isLoading: cargando,
    follow(text: string) {
      clearTimeout(timer.current);
      timer.current = setTimeout(mira, PAUSE_MS, text);
    },
    /** Until the text changes again. */
    forget() {
      clearTimeout(timer.current);
      limpia();
    },
  };
}
