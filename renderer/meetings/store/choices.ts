import type { MeetingRecord, MeetingsResult } from '../../core/meetings';
import { type WishOptions, wish } from '../../core/net';

/** What one person may choose about a meeting at once, without a form. */
type ChoiceName = 'time' | 'reply';

interface Choice {
  meetingId: string;
  /** What they chose last. */
  wanted: Partial<MeetingRecord>;
  /** The same fields as the service has them. */
  stands: Partial<MeetingRecord>;
}

/** Those that the service hasn't confirmed. */
const choices = new Map<string, Choice>();

/** With what the person has chosen since: an answer may tell how the meeting was before. */
export function withChoices(meeting: MeetingRecord): MeetingRecord {
  let shown = meeting;
  for (const choice of choices.values()) {
    if (choice.meetingId !== meeting.id) continue;
    choice.stands = fieldsOf(meeting, choice.wanted);
    shown = { ...shown, ...choice.wanted };
  }
  return shown;
}

export function forgetChoices(): void {
  choices.clear();
}

interface Chosen<Result> {
  id: string;
  name: ChoiceName;
  wanted: Partial<MeetingRecord>;
  /** The meeting as it is shown by now. */
  before: MeetingRecord | undefined;
  quietMs?: number;
  send(options: WishOptions): Promise<Result>;
}

/**
 * Nothing when something newer was chosen meanwhile, and counts. `stands` is what is true after a
 * refusal.
 */
export async function choose<Result extends MeetingsResult<unknown>>({
  id,
  name,
  wanted,
  before,
  quietMs,
  send,
}: Chosen<Result>): Promise<(Result & { stands: Partial<MeetingRecord> }) | undefined> {
  const field = `${name} of meeting ${id}`;
  const stands = choices.get(field)?.stands ?? fieldsOf(before, wanted);
  const choice = { meetingId: id, wanted, stands };
  choices.set(field, choice);
  const sendAndNote = async (options: WishOptions) => {
    const result = await send(options);
    const newest = choices.get(field);
    if (result.success && newest) newest.stands = wanted;
    return result;
  };
  const result = await wish(field, sendAndNote, { quietMs });
  if (!result || choices.get(field) !== choice) return undefined;
  choices.delete(field);
  return { ...result, stands: choice.stands };
}

/**
 * For a form that is saved: what was chosen before it must not arrive after it. Answers what the service has,
 * which is true again where the form is refused.
 */
export async function endChoice(id: string, name: ChoiceName): Promise<Partial<MeetingRecord>> {
  const field = `${name} of meeting ${id}`;
  const chosen = choices.get(field);
  if (!chosen) return {};
  const ended = { ...chosen };
  choices.set(field, ended);
  await wish(field, async () => {});
  if (choices.get(field) === ended) choices.delete(field);
  return ended.stands;
}

function fieldsOf(
  meeting: MeetingRecord | undefined,
  fields: Partial<MeetingRecord>,
): Partial<MeetingRecord> {
  if (!meeting) return {};
  const names = Object.keys(fields) as (keyof MeetingRecord)[];
  return Object.fromEntries(names.map((name) => [name, meeting[name]]));
}
