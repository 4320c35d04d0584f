import type { Landscape } from '../drawing';

interface ScriptLine {
  isOwn: boolean;
  text: string;
  picture: Landscape | null;
  /** Position of the line that this one answers. */
  answers: number | null;
  /** How many days before the last day of the script. */
  daysAgo: number;
  /** Position within its day. */
  indexInDay: number;
}

/** Reads a conversation written as in `longConversation.ts`. */
export function readScript(script: string): ScriptLine[] {
  const days = script.trim().split('\n\n');
  const lines: ScriptLine[] = [];
  for (const [day, block] of days.entries()) {
    for (const [indexInDay, line] of block.split('\n').entries()) {
      const [, side, back, picture, text = ''] =
        /^([<>])(?:\^(\d+))?(?:\[(\w+)\])? (.*)$/.exec(line) ?? [];
      lines.push({
        isOwn: side === '>',
        text,
        picture: (picture as Landscape | undefined) ?? null,
        answers: back ? lines.length - Number(back) : null,
        daysAgo: days.length - 1 - day,
        indexInDay,
      });
    }
  }
  return lines;
}
