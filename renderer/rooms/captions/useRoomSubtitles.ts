/*
 * Joins two things for a room's members: turning the subtitles on when translation starts, and
 * reading and polling their state through the shared subtitles hook. When the first has really
 * changed something, a counter goes up, and as part of the reread key it makes the second read at
 * once. Guests, and rooms without a meeting, do neither.
 */
import { useEffect, useState } from 'react';
import { whileWanted } from '../../core/answers';
import { logger } from '../../core/log';
import { MeetingsService } from '../../store';
import { useTurnOnCount } from '../session';
import { autoEnableSubtitles, toSubtitlesState } from './subtitlesState';
import { type MeetingSubtitles, useMeetingSubtitles } from './useMeetingSubtitles';

/** A meeting's subtitles as its room keeps them: on, wherever it translates and that can be had. */
export function useRoomSubtitles(
  meetingId: string | undefined,
  isGuest: boolean,
  isTranslationActive: boolean,
): MeetingSubtitles {
  const [turnedOn, setTurnedOn] = useState(0);
  const translationTurnedOn = useTurnOnCount(isTranslationActive);
  const isMember = meetingId !== undefined && !isGuest;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that translation goes on counts.
  useEffect(() => {
    if (!isMember || !isTranslationActive) return;
    return whileWanted(turnSubtitlesOn(meetingId), (isChanged) => {
      if (isChanged) setTurnedOn((count) => count + 1);
    });
  }, [isMember, meetingId, isTranslationActive, translationTurnedOn]);

  // After a successful turn-on the key goes from 'true|0' to 'true|1', so the new state shows
  // without waiting for the next poll.
  return useMeetingSubtitles(meetingId, isMember, {
    seReleeCon: `${isTranslationActive}|${turnedOn}`,
  });
}

async function turnSubtitlesOn(meetingId: string): Promise<boolean> {
  const meetings = MeetingsService.getInstance();
  const outcome = await autoEnableSubtitles({
    async leer() {
      // A failed read without data becomes null, which stands for an unknown state.
      const { data } = await meetings.getSubtitles(meetingId);
      return data ? toSubtitlesState(data) : null;
    },
    async encender() {
      return (await meetings.setSubtitles(meetingId, true)).success;
    },
  });
  logger.call.log(`[Subtítulos] Automáticos: ${outcome}`);
  return outcome === 'turned-on';
}
