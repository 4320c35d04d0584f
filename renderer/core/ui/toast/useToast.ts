import { useMemo, useState } from 'react';
import type { ToastKind } from './Toast';

/** For a screen with a message of its own: its `toast` and `hideToast` go to a `Toast`. */
export function useToast() {
  const [toast, setToast] = useState({
    visible: false,
    message: '',
    type: 'info' as ToastKind,
  });
  const actions = useMemo(() => {
    const showToast = (message: string, type: ToastKind = 'info') =>
      setToast({ visible: true, message, type });
    return {
      showToast,
      hideToast: () => setToast((shown) => ({ ...shown, visible: false })),
      showSuccess: (message: string) => showToast(message, 'success'),
      showError: (message: string) => showToast(message, 'error'),
      showInfo: (message: string) => showToast(message, 'info'),
      showWarning: (message: string) => showToast(message, 'warning'),
    };
  }, []);
  return { toast, ...actions };
}
