import { isWindowActive } from '../../../core/helpers';
import { showErrorNotice, showNotice, showNotification } from '../../../core/notices';

/** On the desktop, too: it records while its person looks at something else. */
export function tellOfRecording(nombre: string, text: string, { isFailure = false } = {}): void {
  if (isFailure) showErrorNotice(text);
  else showNotice(`${nombre} · ${text}`);
  if (!isWindowActive()) void showNotification({ title: nombre, body: text });
}
