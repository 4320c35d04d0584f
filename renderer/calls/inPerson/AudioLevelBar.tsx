import { classNames } from '../../core/ui';

const QUIET_BELOW = 6;

/** How loud a microphone is, from 0 to 100. Takes the person's colour once they speak. */
export function AudioLevelBar({ level }: { level: number }) {
  return (
    <div
      className={classNames('in-person-level', level < QUIET_BELOW && 'in-person-level-quiet')}
      aria-hidden
    >
      <div style={{ width: `${level}%` }} />
    </div>
  );
}
