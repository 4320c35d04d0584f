import i18next from 'i18next';
import type { Room } from 'livekit-client';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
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
  choose(effect: BackgroundEffect): void;
}

/** The effect that was last chosen comes along into every room. Where it can't be shown, the person reads it. */
export function useVideoEffects(
  room: Room | null | undefined,
  factory: BackgroundProcessorFactory = backgroundProcessorFactory,
): VideoEffects {
  const controller = useRef<BackgroundEffectController>(undefined);
  const [available, setAvailable] = useState(false);
  const [effect, setEffect] = useState(readSavedEffect);
  const [working, setWorking] = useState(false);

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
      if (wanted !== 'none') tellFailure();
    }
    if (isCurrent()) setWorking(false);
  }, []);

  useEffect(() => {
    if (!room) return;
    const made = createBackgroundEffectController(room, factory, (reason) => {
      logger.call.error('[VideoEffects] the background effect could not go on:', reason);
      if (controller.current !== made) return;
      setEffect('none');
      tellFailure();
    });
    controller.current = made;
    setAvailable(made.available);
    const saved = readSavedEffect();
    if (saved !== 'none') {
      if (made.available) void apply(saved, 'none');
      else tellFailure();
    }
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
    choose: (wanted) => {
      if (wanted !== effect) void apply(wanted);
    },
  };
}

function tellFailure(): void {
  showErrorNotice(i18next.t('call.backgroundBlur.failed'));
}
