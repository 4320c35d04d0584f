import type { ReactNode } from 'react';
import { classNames, IconButton, type IconButtonProps } from '../../core/ui';
import './RoomControl.css';

interface RoomControlProps extends Omit<IconButtonProps, 'size' | 'variant'> {
  /** Of a switch whose name stays the same. */
  isPressed?: boolean;
  /** Of a switch that is on, and whose name says what the next press does. */
  isLit?: boolean;
  /** Of a microphone or a camera: while it is off, the person isn't heard or seen. */
  isOff?: boolean;
  /** Ends the call, or leaves the meeting. */
  isEnd?: boolean;
}

/** One button below the pictures of a room. */
export function RoomControl(props: RoomControlProps) {
  const { isPressed, isLit = isPressed, isOff, isEnd, className, ...rest } = props;
  return (
    <IconButton
      size="icon-lg"
      variant={isEnd ? 'danger' : 'ghost'}
      aria-pressed={isPressed}
      className={classNames(
        'room-control',
        isEnd && 'room-control-end',
        isOff === undefined && isLit && 'room-control-lit',
        isOff && 'room-control-off',
        className,
      )}
      data-device={isOff === undefined ? undefined : isOff ? 'off' : 'on'}
      {...rest}
    />
  );
}

/** Buttons that belong together stand closer to each other. */
export function RoomControls({ children }: { children: ReactNode }) {
  return <div className="room-controls">{children}</div>;
}

export function RoomControlGroup({ children }: { children: ReactNode }) {
  return <div className="room-control-group">{children}</div>;
}
