import type { Participant, Room } from 'livekit-client';
import { useEffect, useRef, useState } from 'react';
import type { ScreenSource } from '../../../../bridge';
import { logger } from '../../../core/log';
import { pickScreenShareAdapter } from './screenShareAdapter';
import { isCaptureDismissal, sortScreenSources } from './sharingRules';
import { useSharedScreen } from './useSharedScreen';

type ScreenShareProblem = 'failed' | 'no-permission';

export interface ScreenShare {
  available: boolean;
  sharing: boolean;
  sharedBy: Participant | null;
  /** The person is choosing what to share. */
  picking: boolean;
  sources: readonly ScreenSource[];
  loadingSources: boolean;
  problem: ScreenShareProblem | null;
  toggle(): void;
  pick(sourceId: string): void;
  cancel(): void;
  dismissProblem(): void;
  openSettings(): void;
}

/** A choice under way: what comes late for another one has no effect. */
interface Choice {
  sources: ScreenSource[] | null;
}

/** Who shares a screen in the room, and the way to share one's own. */
export function useScreenShare(room: Room | null): ScreenShare {
  const [adapter] = useState(pickScreenShareAdapter);
  const { sharing, sharedBy } = useSharedScreen(room);
  const [choice, setChoice] = useState<Choice | null>(null);
  const [problem, setProblem] = useState<ScreenShareProblem | null>(null);
  /** From the press of the button until the screen is shared, or isn't. */
  const setUp = useRef<object | null>(null);

  useEffect(
    () => () => {
      if (setUp.current) void adapter?.cancel();
      setUp.current = null;
    },
    [adapter],
  );

  const end = (of: object, why: ScreenShareProblem | null = null) => {
    if (setUp.current !== of) return;
    setUp.current = null;
    setChoice(null);
    setProblem(why);
  };

  const offer = async (current: object) => {
    if (!adapter) return;
    setChoice({ sources: null });
    try {
      const access = await adapter.access();
      if (access !== 'granted') {
        logger.call.warn('[ScreenShare] Capturing the screen is not allowed:', access);
        return end(current, 'no-permission');
      }
      const sources = sortScreenSources(await adapter.listSources());
      if (setUp.current === current) setChoice({ sources });
    } catch (error) {
      logger.call.error('[ScreenShare] The sources could not be listed:', error);
      end(current, 'failed');
    }
  };

  const start = async (current: object) => {
    if (!room) return end(current);
    try {
      const publication = await room.localParticipant.setScreenShareEnabled(true, {
        contentHint: 'detail',
      });
      if (publication) return end(current);
      logger.call.error('[ScreenShare] The capture was granted but nothing got published');
      end(current, 'failed');
    } catch (error) {
      logger.call.warn('[ScreenShare] The screen is not shared:', error);
      // Only the browser's question can be closed. Here the chosen window has gone meanwhile.
      const isDismissed = !adapter?.picksHere && isCaptureDismissal(error);
      end(current, isDismissed ? null : 'failed');
    }
  };

  const stop = async () => {
    try {
      await room?.localParticipant.setScreenShareEnabled(false);
    } catch (error) {
      logger.call.warn('[ScreenShare] The screen is still shared:', error);
    }
  };

  return {
    available: adapter !== null,
    sharing,
    sharedBy,
    picking: choice !== null,
    sources: choice?.sources ?? [],
    loadingSources: choice?.sources === null,
    problem,
    toggle() {
      if (sharing) return void stop();
      if (!adapter || setUp.current) return;
      const current = {};
      setUp.current = current;
      setProblem(null);
      void (adapter.picksHere ? offer(current) : start(current));
    },
    async pick(sourceId) {
      const current = setUp.current;
      if (!adapter || !room || !current) return;
      setChoice(null);
      try {
        const { success, error = 'CHOOSE_FAILED' } = await adapter.choose(sourceId);
        if (!success) throw new Error(error);
      } catch (error) {
        logger.call.error('[ScreenShare] The source was not taken:', error);
        void adapter.cancel();
        return end(current, 'failed');
      }
      if (setUp.current === current) await start(current);
    },
    cancel() {
      if (setUp.current) end(setUp.current);
      void adapter?.cancel();
    },
    dismissProblem: () => setProblem(null),
    openSettings: () => void adapter?.openSettings(),
  };
}
