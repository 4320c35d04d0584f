import { Globe, Languages, Lock, Users } from 'lucide-react';
import { type KeyboardEvent, memo, type PointerEvent } from 'react';
import type { MeetingRecord } from '../../../core/meetings';
import { Button, classNames } from '../../../core/ui';
import { formatLongDate, formatTimeRange } from '../../dates';
import { isMeetingLive } from '../../store';
import { MINUTE_HEIGHT_PX } from './gridSizes';
import type { DayBlock } from './layoutDayBlocks';
import './MeetingBlock.css';

/** What a block must be tall, in pixels, to show more than its title. */
const RESIZE_HANDLE_MIN_HEIGHT_PX = 26;
const BLOCK_TIME_MIN_HEIGHT_PX = 34;
const BLOCK_DETAILS_MIN_HEIGHT_PX = 52;

/** For everything; for icons or a button; for a title, if need be sideways; for nothing. */
export type BlockRoom = 'wide' | 'narrow' | 'slim' | 'thin' | 'bare';

/** The same for all blocks, so that each doesn't look them up again. */
interface BlockTexts {
  join: string;
  resizeHint: string;
  hintOf(title: string): string;
}

export interface BlockActions {
  open(meeting: MeetingRecord): void;
  join(meeting: MeetingRecord): void;
  beginMove(press: PointerEvent, block: DayBlock, dayIndex: number): void;
  beginResize(press: PointerEvent, block: DayBlock, dayIndex: number): void;
  adjust(key: KeyboardEvent, block: DayBlock): void;
  consumeDidDrag(): boolean;
}

interface MeetingBlockProps extends DayBlock {
  dayIndex: number;
  dayCount: number;
  room: BlockRoom;
  texts: BlockTexts;
  locale: string;
  isEditable: boolean;
  isDragged: boolean;
  now: number;
  actions: BlockActions;
}

/** Takes the block's fields one by one: a new layout redraws only those that it changed. */
export const MeetingBlock = memo((props: MeetingBlockProps) => {
  const { dayIndex, dayCount, room, texts, locale, isEditable, ...others } = props;
  const { isDragged, now, actions, ...block } = others;
  const { meeting, startMinute, durationMinutes, column, columnCount } = block;
  const { title, startsAt, endsAt } = meeting;
  const height = durationMinutes * MINUTE_HEIGHT_PX;
  const isCancelled = meeting.status === 'cancelled';
  const isLive = isMeetingLive(meeting, now);
  const name = isEditable ? texts.hintOf(title) : title;
  const time = formatTimeRange(startsAt, endsAt, locale);
  const hasDetails = height >= BLOCK_DETAILS_MIN_HEIGHT_PX;
  const isReadable = room === 'wide' || room === 'narrow';
  return (
    <div
      data-reveals
      className={classNames(
        'meeting-block',
        `meeting-block-${room}`,
        isCancelled && 'meeting-block-cancelled',
        isLive && 'meeting-block-live',
        isDragged && 'meeting-block-dragged',
        block.continuesFromPreviousDay && 'meeting-block-continues',
        block.continuesIntoNextDay && 'meeting-block-goes-on',
      )}
      style={{
        left: `${((dayIndex + column / columnCount) * 100) / dayCount}%`,
        width: `calc(${100 / dayCount / columnCount}% - 4px)`,
        top: startMinute * MINUTE_HEIGHT_PX,
        height,
      }}
    >
      <button
        type="button"
        className="meeting-block-open"
        aria-label={name}
        aria-description={`${formatLongDate(startsAt, locale)}, ${time}`}
        title={name}
        onPointerDown={(event) => isEditable && actions.beginMove(event, block, dayIndex)}
        onKeyDown={(event) => isEditable && actions.adjust(event, block)}
        onClick={() => actions.consumeDidDrag() || actions.open(meeting)}
      >
        <strong dir="auto">{title}</strong>
        {isReadable && height >= BLOCK_TIME_MIN_HEIGHT_PX && (
          <span className="meeting-block-time">{time}</span>
        )}
        {isReadable && hasDetails && <Marks meeting={meeting} />}
      </button>
      {isReadable && hasDetails && !isCancelled && (
        <Button
          variant="success"
          // Of one that is going on it always shows.
          data-revealed={!isLive || undefined}
          className="meeting-block-join"
          onClick={() => actions.join(meeting)}
        >
          {texts.join}
        </Button>
      )}
      {isEditable && !block.continuesIntoNextDay && height >= RESIZE_HANDLE_MIN_HEIGHT_PX && (
        <div
          className="meeting-block-end"
          title={texts.resizeHint}
          onPointerDown={(event) => actions.beginResize(event, block, dayIndex)}
        />
      )}
    </div>
  );
});

function Marks({ meeting }: { meeting: MeetingRecord }) {
  const { participants, passcode, guestsAllowed, translationEnabled } = meeting;
  return (
    <span className="meeting-block-marks">
      {participants.length > 0 && (
        <>
          <Users size={14} />
          {participants.length}
        </>
      )}
      {passcode && <Lock size={14} />}
      {guestsAllowed && <Globe size={14} />}
      {translationEnabled && <Languages size={14} />}
    </span>
  );
}
