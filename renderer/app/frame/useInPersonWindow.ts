import { useEffect, useState } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';

const COMPLAINT = 'Error abriendo ventana de traducción presencial:';

/** The window in which two people in one room talk through a translator. */
export function useInPersonWindow(): { isOpen: boolean; open: () => void } {
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    if (!hasDesktop()) return;
    return desktopApi.localTranslationWindow.onWindowClosed(() => setIsOpen(false));
  }, []);

  const open = async () => {
    if (!hasDesktop()) return;
    try {
      const answer = await desktopApi.localTranslationWindow.open();
      if (answer.success) setIsOpen(true);
      else console.error(COMPLAINT, answer.error);
    } catch (error) {
      console.error(COMPLAINT, error);
    }
  };

  return { isOpen, open };
}
