import { useTranslation } from 'react-i18next';
import { FloatingCaption, speakerDisplayName } from '../../captions';
import { useFleetingValue } from '../../session';
import { useTranscript } from './RoomTranscript';
import type { RoomState } from './useRoomState';

const CAPTION_MS = 6000;
/** Older words are no news, also when the panel that showed them has just closed. */
const FRESH_MS = 15_000;

/** What was said last, while no panel shows it. */
export function RoomCaption({ state }: { state: RoomState }) {
  const { names, panel, props } = state;
  const { t } = useTranslation();
  const { latest } = useTranscript();
  const isFresh = latest && Date.now() - latest.timestamp < FRESH_MS;
  const entry = useFleetingValue(panel.isCaptionAllowed && isFresh ? latest : null, CAPTION_MS);
  if (!entry) return null;
  const { myDisplayName } = props.session;
  const name = speakerDisplayName(entry, names, myDisplayName, t('call.people.guest'));
  return <FloatingCaption entry={entry} name={name} />;
}
