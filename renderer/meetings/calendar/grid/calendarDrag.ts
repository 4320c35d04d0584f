import { MINUTES_PER_DAY } from '../../dates';
import {
  clamp,
  clampDurationMinutes,
  clampStartMinute,
  drawnRange,
  type MinuteRange,
} from './minutes';

/** So far the pointer goes before a press becomes a drag. */
const DRAG_THRESHOLD_PX = 4;

export interface CalendarDragOptions {
  /** The hour at the grid's top. */
  rangeFromHour: number;
  /** In pixels. */
  minuteHeight: number;
  /** Where that hour is on the screen now, since the grid scrolls. */
  getGridTop(): number;
  getColumnAt(x: number): number;
  onMoveCommit(meetingId: string, startMinute: number, columnIndex: number): void;
  onResizeCommit(meetingId: string, durationMinutes: number): void;
  onCreateCommit(startMinute: number, durationMinutes: number, columnIndex: number): void;
}

/** What the drag would make if it ended now. */
export interface CalendarDraft extends MinuteRange {
  kind: 'move' | 'resize' | 'create';
  /** Absent while a new meeting is drawn. */
  meetingId?: string;
  columnIndex: number;
}

type Press = Pick<PointerEvent, 'button' | 'pointerId' | 'pointerType' | 'clientX' | 'clientY'>;

interface Gesture {
  /** As it was when the press came. */
  block: CalendarDraft;
  press: Press;
  anchorMinute: number;
  hasMoved: boolean;
  /** While the button is still down. */
  isGivenUp: boolean;
  /** Where the pointer is now. */
  x: number;
  y: number;
}

/** Moves, stretches and draws meetings with the pointer, one at a time. A finger only taps: else it scrolls. */
export function createCalendarDrag(
  getOptions: () => CalendarDragOptions,
  show: (draft: CalendarDraft | undefined) => void,
) {
  let gesture: Gesture | undefined;
  let draft: CalendarDraft | undefined;
  let frame = 0;
  let didDrag = false;
  let forgetting: ReturnType<typeof setTimeout> | undefined;

  const listeners = {
    pointermove(event: PointerEvent) {
      if (!gesture || event.pointerId !== gesture.press.pointerId) return;
      // The button came up where nobody told of it, such as over another window's dialog.
      if (event.buttons === 0) return end(false);
      if (gesture.isGivenUp) return;
      if (!gesture.hasMoved && !isFar(gesture, event)) return;
      if (gesture.block.kind !== 'create') didDrag = true;
      Object.assign(gesture, { hasMoved: true, x: event.clientX, y: event.clientY });
      frame ||= requestAnimationFrame(followPointer);
    },
    pointerup(event: PointerEvent) {
      if (event.pointerId === gesture?.press.pointerId) end(true);
    },
    pointercancel(event: PointerEvent) {
      if (event.pointerId === gesture?.press.pointerId) end(false);
    },
    keydown(event: KeyboardEvent) {
      if (event.key === 'Escape') giveUp();
    },
    mousedown({ detail }: MouseEvent) {
      // The first press of this double click closed what lay above.
      if (detail > 1 && gesture?.block.kind === 'create') giveUp();
    },
  };

  /** The click that follows when the button comes up belongs to the drag still. */
  function giveUp(): void {
    if (!gesture) return;
    gesture.isGivenUp = true;
    dropFrame();
    setDraft(undefined);
  }

  /** Sideways, only another day counts. */
  function isFar({ block, press }: Gesture, { clientX, clientY }: PointerEvent): boolean {
    if (Math.abs(clientY - press.clientY) >= DRAG_THRESHOLD_PX) return true;
    const isAside = Math.abs(clientX - press.clientX) >= DRAG_THRESHOLD_PX;
    return (
      isAside && block.kind === 'move' && getOptions().getColumnAt(clientX) !== block.columnIndex
    );
  }

  function begin(press: Press, of: Omit<CalendarDraft, 'kind'>, kind: CalendarDraft['kind']): void {
    if (press.button !== 0 || press.pointerType === 'touch' || gesture) return;
    clearTimeout(forgetting);
    didDrag = false;
    gesture = {
      block: { ...of, kind },
      press,
      anchorMinute: minuteAt(press.clientY),
      hasMoved: kind === 'create',
      isGivenUp: false,
      x: press.clientX,
      y: press.clientY,
    };
    if (kind === 'create') setDraft(draftOf(gesture));
    for (const [name, listener] of Object.entries(listeners)) {
      addEventListener(name, listener as EventListener, true);
    }
  }

  /** Several moves between two pictures count as one. */
  function followPointer(): void {
    frame = 0;
    if (gesture) setDraft(draftOf(gesture));
  }

  function draftOf({ block, anchorMinute, x, y }: Gesture): CalendarDraft {
    const minute = minuteAt(y);
    const { startMinute, durationMinutes } = block;
    switch (block.kind) {
      case 'move': {
        const { minuteHeight, getColumnAt } = getOptions();
        const moved = minute - anchorMinute;
        const isSideways = Math.abs(moved) * minuteHeight < DRAG_THRESHOLD_PX;
        return {
          ...block,
          // On another day at the same time, also when that is no quarter of an hour.
          startMinute: isSideways
            ? startMinute
            : clampStartMinute(startMinute + moved, durationMinutes),
          columnIndex: getColumnAt(x),
        };
      }
      case 'resize':
        return { ...block, durationMinutes: clampDurationMinutes(startMinute, minute) };
      case 'create':
        return { ...block, ...drawnRange(anchorMinute, minute) };
    }
  }

  function end(isCommitted: boolean): void {
    const ended = gesture;
    const result = draft;
    stop();
    setDraft(undefined);
    if (didDrag) forgetting = setTimeout(consumeDidDrag, 0);
    if (ended && result && isCommitted && !ended.isGivenUp) commit(ended.block, result);
  }

  function commit(before: CalendarDraft, draft: CalendarDraft): void {
    const { meetingId = '', startMinute, durationMinutes, columnIndex } = draft;
    const options = getOptions();
    if (draft.kind === 'create') {
      options.onCreateCommit(startMinute, durationMinutes, columnIndex);
    } else if (draft.kind === 'resize') {
      if (durationMinutes !== before.durationMinutes) {
        options.onResizeCommit(meetingId, durationMinutes);
      }
    } else if (startMinute !== before.startMinute || columnIndex !== before.columnIndex) {
      options.onMoveCommit(meetingId, startMinute, columnIndex);
    }
  }

  function setDraft(next: CalendarDraft | undefined): void {
    if (isSameDraft(draft, next)) return;
    draft = next;
    show(next);
  }

  function minuteAt(y: number): number {
    const { rangeFromHour, minuteHeight, getGridTop } = getOptions();
    return clamp(rangeFromHour * 60 + (y - getGridTop()) / minuteHeight, 0, MINUTES_PER_DAY);
  }

  function dropFrame(): void {
    cancelAnimationFrame(frame);
    frame = 0;
  }

  function stop(): void {
    gesture = undefined;
    dropFrame();
    for (const [name, listener] of Object.entries(listeners)) {
      removeEventListener(name, listener as EventListener, true);
    }
  }

  /** Whether the last press ended a drag, so that its click opens nothing. */
  function consumeDidDrag(): boolean {
    const answer = didDrag;
    didDrag = false;
    return answer;
  }

  return {
    beginMove: (press: Press, block: Omit<CalendarDraft, 'kind'>) => begin(press, block, 'move'),
    beginResize: (press: Press, block: Omit<CalendarDraft, 'kind'>) =>
      begin(press, block, 'resize'),
    beginCreate(press: Press) {
      const columnIndex = getOptions().getColumnAt(press.clientX);
      begin(press, { startMinute: 0, durationMinutes: 0, columnIndex }, 'create');
    },
    /** For a click: all others have drawn the meeting by then. */
    createByTap({ pointerType, clientX, clientY }: Omit<Press, 'button' | 'pointerId'>) {
      if (pointerType !== 'touch') return;
      const { getColumnAt, onCreateCommit } = getOptions();
      const minute = minuteAt(clientY);
      const { startMinute, durationMinutes } = drawnRange(minute, minute);
      onCreateCommit(startMinute, durationMinutes, getColumnAt(clientX));
    },
    consumeDidDrag,
    dispose() {
      stop();
      clearTimeout(forgetting);
    },
  };
}

function isSameDraft(one: CalendarDraft | undefined, other: CalendarDraft | undefined): boolean {
  return (
    one?.startMinute === other?.startMinute &&
    one?.durationMinutes === other?.durationMinutes &&
    one?.columnIndex === other?.columnIndex
  );
}
