import { CircleCheck, CircleX, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { classNames } from '../classNames';
import { type ThemePalette, useTheme } from '../theme';
import { useTopLayer } from '../useTopLayer';
import './Toast.css';

export type ToastKind = 'info' | 'success' | 'warning' | 'error';

export interface ToastProps {
  visible: boolean;
  message: string;
  /** Any other kind looks like `info`. */
  type?: ToastKind;
  /** Called once it has gone: time to set `visible` to false. */
  onHide?: () => void;
  /** In milliseconds. */
  duration?: number;
}

const DURATION_MS = 3000;
const EXIT_MS = 200;

const LOOKS: Record<ToastKind, { fill: keyof ThemePalette; Icon: LucideIcon }> = {
  info: { fill: 'primary', Icon: Info },
  success: { fill: 'success', Icon: CircleCheck },
  warning: { fill: 'warning', Icon: TriangleAlert },
  error: { fill: 'error', Icon: CircleX },
};

/** A message that passes by at the top of the window. */
export function Toast({ visible, ...rest }: ToastProps) {
  return visible && <PassingToast {...rest} />;
}

function PassingToast({
  message,
  type = 'info',
  onHide,
  duration = DURATION_MS,
}: Omit<ToastProps, 'visible'>) {
  const [phase, setPhase] = useState<'shown' | 'leaving' | 'gone'>('shown');
  const { colors } = useTheme().theme;
  const topLayer = useTopLayer<HTMLDivElement>();
  const tellOwner = useEffectEvent(() => onHide?.());

  useEffect(() => {
    if (phase !== 'shown') return;
    const timer = setTimeout(() => setPhase('leaving'), duration);
    return () => clearTimeout(timer);
  }, [phase, duration]);

  useEffect(() => {
    if (phase !== 'leaving') return;
    const timer = setTimeout(() => {
      setPhase('gone');
      tellOwner();
    }, EXIT_MS);
    return () => clearTimeout(timer);
  }, [phase]);

  if (phase === 'gone') return null;
  const { fill, Icon } = LOOKS[type] ?? LOOKS.info;
  return (
    <div
      ref={topLayer}
      popover="manual"
      role={type === 'error' || type === 'warning' ? 'alert' : 'status'}
      className={classNames('toast', phase === 'leaving' && 'toast-leaving')}
      style={{ backgroundColor: colors[fill] }}
    >
      <Icon size={20} />
      <span>{message}</span>
    </div>
  );
}
