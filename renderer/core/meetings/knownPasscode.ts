import type { MeetingRecord } from './meetingRecords';

export type KnownPasscode = Pick<MeetingRecord, 'passcode' | 'passcodeMadeAt'>;

/** The service tells a passcode only once. Another device may have made it anew since. */
export function withKnownPasscode(
  fresh: MeetingRecord,
  known: KnownPasscode | undefined,
): MeetingRecord {
  if (fresh.passcode || !known) return fresh;
  const { passcode, passcodeMadeAt } = known;
  const isOutdated = passcodeMadeAt !== undefined && (fresh.passcodeMadeAt ?? 0) > passcodeMadeAt;
  // An older answer must not make it look outdated to the next one.
  return isOutdated
    ? fresh
    : { ...fresh, passcode, passcodeMadeAt: passcodeMadeAt ?? fresh.passcodeMadeAt };
}
