import i18next from 'i18next';
import { isWindowActive } from '../../core/helpers';
import { noticeStore, showErrorNotice, showNotification } from '../../core/notices';
import type { DeviceTrouble } from './ownDevices';

const CALL_TEXTS = {
  microphone: 'call.microphoneFailed',
  camera: 'call.deviceError',
} as const;

/** Of two failures the microphone's stays on the screen. */
let microphoneText: string | undefined;

/** On the desktop, too: who looks at something else would talk on to nobody. */
export function tellDeviceTrouble(
  { kind, isAnswer }: Pick<DeviceTrouble, 'kind' | 'isAnswer'>,
  text = i18next.t(CALL_TEXTS[kind]),
): void {
  const shown = noticeStore.getState().aviso?.mensaje;
  if (kind === 'camera' && shown && shown === microphoneText) return;
  if (kind === 'microphone') microphoneText = text;
  showErrorNotice(text);
  if (isAnswer || isWindowActive()) return;
  void showNotification({ title: i18next.t(`meetings.prejoin.${kind}`), body: text });
}
