import type { Room } from 'livekit-client';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import {
  type BackgroundEffectController,
  createBackgroundEffectController,
} from './backgroundController';
import { type BackgroundEffect, readSavedEffect, saveEffect } from './backgroundEffects';
import type { BackgroundProcessorFactory } from './backgroundProcessor';
import { backgroundProcessorFactory } from './backgroundProcessorFactory';

/** What stands behind the person in one room, as its screen shows it. */
export interface VideoEffects {
  /** This computer can do it, and there is a room. */
  available: boolean;
  effect: BackgroundEffect;
  /** An effect is being prepared. */
  working: boolean;
  /** The last choice could not be shown. */
  problem: boolean;
  choose(effect: BackgroundEffect): void;
  dismissProblem(): void;
}

/** The effect that was last chosen comes along into every room. */
export function useVideoEffects(
  room: Room | null | undefined,
  factory: BackgroundProcessorFactory = backgroundProcessorFactory,
): VideoEffects {
  const controller = useRef<BackgroundEffectController>(undefined);
  const [available, setAvailable] = useState(false);
  const [effect, setEffect] = useState(readSavedEffect);
  const [working, setWorking] = useState(false);
  const [problem, setProblem] = useState(false);

  const apply = useCallback(async (wanted: BackgroundEffect, otherwise?: BackgroundEffect) => {
    const used = controller.current;
    if (!used) return;
    const isCurrent = () => controller.current === used;
    setWorking(true);
    try {
      await used.show(wanted);
      if (!isCurrent()) return;
      setEffect(wanted);
      saveEffect(wanted);
    } catch (error) {
      logger.call.error('[VideoEffects] the background effect could not be applied:', error);
      if (!isCurrent()) return;
      if (otherwise) setEffect(otherwise);
      if (wanted !== 'none') setProblem(true);
    }
    if (isCurrent()) setWorking(false);
  }, []);

  useEffect(() => {
    if (!room) return;
    const made = createBackgroundEffectController(room, factory, (reason) => {
      logger.call.error('[VideoEffects] the background effect could not go on:', reason);
      if (controller.current !== made) return;
      setEffect('none');
      setProblem(true);
    });
    controller.current = made;
    setAvailable(made.available);
    const saved = readSavedEffect();
    if (made.available && saved !== 'none') void apply(saved, 'none');
    return () => {
      controller.current = undefined;
      setAvailable(false);
      setWorking(false);
      void made.dispose();
    };
  }, [room, factory, apply]);

  return {
    available,
    effect,
    working,
    problem,
    choose: (wanted) => {
      if (wanted !== effect) void apply(wanted);
    },
    dismissProblem: () => setProblem(false),
  };
}
