/*
 * Plays whole gestures through the drag: a press is handed to it directly, while later moves,
 * releases and keys are sent as window events, which it listens to only during a gesture. What it
 * shows lands in `shown`, and what it commits in the mocked callbacks. Frames are drawn at once
 * and timers stand still until a test runs them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type CalendarDraft, createCalendarDrag } from './calendarDrag';

/** A minute is a pixel, and a day a hundred of them. */
const options = {
  rangeFromHour: 0,
  minuteHeight: 1,
  getGridTop: () => 0,
  getColumnAt: (x: number) => Math.floor(x / 100),
  onMoveCommit: vi.fn(),
  onResizeCommit: vi.fn(),
  onCreateCommit: vi.fn(),
};
const TEN = 600;
/**
 * From 10:00 to 11:00 in column 1, so x from 100 to 199 is its own day.
 */
const block = { meetingId: 'm1', startMinute: TEN, durationMinutes: 60, columnIndex: 1 };

let shown: CalendarDraft | undefined;
let drag: ReturnType<typeof createCalendarDrag>;

beforeEach(() => {
  // Each picture is drawn at once.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => {
    draw();
    // The drag keeps this as its pending frame. Any other number would look like a frame still to
    // come, and later moves would draw nothing.
    return 0;
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  shown = undefined;
  drag = createCalendarDrag(
    () => options,
    (draft) => {
      shown = draft;
    },
  );
});

afterEach(() => {
  // Comes before the real timers return, since its pending timer belongs to the faked ones. It
  // also takes the listeners off the window.
  drag.dispose();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const press = (clientX: number, clientY: number, pointerType = 'mouse') => ({
  button: 0,
  pointerId: 1,
  pointerType,
  clientX,
  clientY,
});

/**
 * `buttons` is 1 by default because a move with 0 ends the drag. A release may stay at 0, 0: the
 * last draft counts, not where the button came up.
 */
function point(name: string, clientX = 0, clientY = 0, pointerId = 1, buttons = 1): void {
  dispatchEvent(Object.assign(new Event(name), { clientX, clientY, pointerId, buttons }));
}

function pressKey(key: string): void {
  dispatchEvent(Object.assign(new Event('keydown'), { key }));
}

it('takes a press that hardly moves for a click', () => {
  drag.beginMove(press(150, TEN + 10), block);
  // Forty pixels aside is still the same day, and three down is below the threshold of four.
  point('pointermove', 190, TEN + 13);
  expect(shown).toBeUndefined();
  point('pointerup');
  expect(options.onMoveCommit).not.toHaveBeenCalled();
  expect(drag.consumeDidDrag()).toBe(false);
});

it('moves a meeting to another day and hour by where it was taken', () => {
  drag.beginMove(press(150, TEN + 30), block);
  // Another pointer's move is ignored.
  point('pointermove', 250, TEN + 95, 2);
  expect(shown).toBeUndefined();
  point('pointermove', 250, TEN + 95);
  // The pointer went down 65 minutes from where it took hold, and 665 snaps to 660.
  expect(shown).toMatchObject({ startMinute: TEN + 60, durationMinutes: 60, columnIndex: 2 });
  point('pointerup');
  expect(options.onMoveCommit).toHaveBeenCalledExactlyOnceWith('m1', TEN + 60, 2);
  expect(shown).toBeUndefined();
  // The click comes right after, and a later one opens the meeting again.
  vi.runAllTimers();
  expect(drag.consumeDidDrag()).toBe(false);
});

it('moves a meeting exactly sideways to the same time of another day', () => {
  drag.beginMove(press(150, TEN + 30), { ...block, startMinute: TEN + 7 });
  point('pointermove', 250, TEN + 31);
  point('pointerup');
  // One pixel down counts as sideways, so 10:07 isn't snapped to a quarter.
  expect(options.onMoveCommit).toHaveBeenCalledExactlyOnceWith('m1', TEN + 7, 2);
});

it('stretches a meeting, and leaves one alone that comes back to its length', () => {
  // The first round ends at 692, which snaps to 690 and makes 90 minutes. The second returns to
  // 660, the old length, and commits nothing.
  for (const y of [TEN + 92, TEN + 61]) {
    drag.beginResize(press(150, TEN + 58), block);
    point('pointermove', 150, TEN + 92);
    point('pointermove', 150, y);
    point('pointerup');
  }
  expect(options.onResizeCommit).toHaveBeenCalledExactlyOnceWith('m1', 90);
});

it('draws a meeting on the day of the press', () => {
  drag.beginCreate(press(320, TEN + 7));
  expect(shown).toMatchObject({ startMinute: TEN, durationMinutes: 15, columnIndex: 3 });
  point('pointermove', 20, TEN - 68);
  point('pointerup');
  // The pointer at 532 snaps to 525, and the range runs from there to the press at 600. It stays
  // in column 3 although the pointer ends in column 0.
  expect(options.onCreateCommit).toHaveBeenCalledExactlyOnceWith(TEN - 75, 75, 3);
});

it('draws nothing with the second press of a double click, whose first one closed a dialog', () => {
  drag.beginCreate(press(320, TEN));
  // The press has already begun a draft when this event tells that it was the second one.
  dispatchEvent(Object.assign(new Event('mousedown'), { detail: 2 }));
  expect(shown).toBeUndefined();
  point('pointerup');
  expect(options.onCreateCommit).not.toHaveBeenCalled();
});

it('moves and draws nothing with a finger, which scrolls, but creates where it taps', () => {
  const touched = press(320, TEN + 7, 'touch');
  drag.beginMove(touched, block);
  point('pointermove', 320, TEN + 40);
  point('pointerup');
  drag.beginCreate(touched);
  point('pointerup');
  expect(options.onMoveCommit).not.toHaveBeenCalled();
  expect(options.onCreateCommit).not.toHaveBeenCalled();

  drag.createByTap(touched);
  // With a mouse this does nothing, as pressing has drawn the meeting already.
  drag.createByTap(press(320, TEN));
  expect(options.onCreateCommit).toHaveBeenCalledExactlyOnceWith(TEN, 15, 3);
});

it('lets go of a meeting whose release nobody told of', () => {
  drag.beginMove(press(150, TEN), block);
  point('pointermove', 150, TEN + 40);
  expect(shown).toBeDefined();
  // No button is down any more, so the drag ends without a commit.
  point('pointermove', 150, TEN + 80, 1, 0);
  expect(shown).toBeUndefined();
  point('pointerup');
  expect(options.onMoveCommit).not.toHaveBeenCalled();
});

it('gives a drag up with Escape, and its click with it', () => {
  drag.beginMove(press(150, TEN), block);
  point('pointermove', 150, TEN + 40);
  pressKey('Escape');
  expect(shown).toBeUndefined();
  // The gesture lasts until the release, but its moves no longer draw.
  point('pointermove', 150, TEN + 80);
  expect(shown).toBeUndefined();
  point('pointerup');
  // Asked before the timer runs, as the click would, so that the click can be ignored.
  expect(drag.consumeDidDrag()).toBe(true);
  expect(options.onMoveCommit).not.toHaveBeenCalled();

  drag.beginMove(press(150, TEN), block);
  point('pointermove', 150, TEN + 40);
  point('pointercancel');
  expect(options.onMoveCommit).not.toHaveBeenCalled();
});
