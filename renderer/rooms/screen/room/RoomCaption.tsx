import { useTranslation } from 'react-i18next';
import { FloatingCaption, speakerDisplayName, useFloatingEntry } from '../../captions';
import { useTranscript } from './RoomTranscript';
import type { RoomState } from './useRoomState';

/** What was said last, while no panel shows it. */
export function RoomCaption({ state }: { state: RoomState }) {
  const { names, panel, props } = state;
  const { t } = useTranslation();
  const { latest } = useTranscript();
  const entry = useFloatingEntry(latest, panel.isCaptionAllowed);
  if (!entry) return null;
  const { myDisplayName } = props.session;
  const name = speakerDisplayName(entry, names, myDisplayName, t('call.people.guest'));
  // Over the heads of the people, or over the end of what somebody shows.
  const position = state.screenShare.sharedBy ? 'bottom' : 'top';
  return <FloatingCaption entry={entry} name={name} position={position} />;
}
