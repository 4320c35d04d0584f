import type { Room } from 'livekit-client';
import { useEffect, useState } from 'react';
import { classNames } from '../../../core/ui';
import './MicMeter.css';

interface MicMeterProps {
  room: Room | null;
  /** Nothing is measured while it is false. */
  active: boolean;
  muted: boolean;
  label: string;
}

const MIC_LEVEL_POLL_MS = 100;
/** From which level on each bar is lit. */
const MIC_LEVEL_STEPS = [0.05, 0.15, 0.3, 0.5, 0.75];

/** How loud the person's own microphone is heard in the room. */
export function MicMeter({ room, active, muted, label }: MicMeterProps) {
  const level = Math.min(1, Math.max(0, useMicLevel(room, active)));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a <meter> draws itself, and can't hold bars.
    <div
      className="mic-meter"
      role="meter"
      aria-label={label}
      title={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(level * 100)}
    >
      {MIC_LEVEL_STEPS.map((step, at) => (
        <span
          key={step}
          className={classNames(!muted && level >= step && 'mic-meter-lit')}
          style={{ height: `${35 + 16 * at}%` }}
        />
      ))}
    </div>
  );
}

function useMicLevel(room: Room | null, active: boolean): number {
  const [level, setLevel] = useState(0);
  useEffect(() => {
    if (!room || !active) return;
    const timer = setInterval(
      () => setLevel(room.localParticipant.audioLevel || 0),
      MIC_LEVEL_POLL_MS,
    );
    return () => {
      clearInterval(timer);
      setLevel(0);
    };
  }, [room, active]);
  return level;
}
