/*
 * Registers the calls by which people in a meeting say which language they speak, switch their own
 * translation, and read or switch the subtitles. A change is written through `meetings` first, and
 * the record that comes back is handed to `meetingRooms`, so that the room follows what is stored.
 * What concerns languages is then announced through `notices` or `guestLanguages`. A language
 * declared for oneself and one declared for a guest take the same path, which checks it before
 * anything is stored.
 */
import { isLanguage } from '../configuration';
import type { Data, Meeting, MeetingPerson } from '../data';
import { textOf } from '../http';
import { fail, succeed } from './answers';
import type { GuestLanguages } from './guestLanguages';
import type { MeetingRooms } from './meetingRooms';
import type { MeetingRouter } from './meetingRouter';
import type { Notices } from './notices';
import { isAllowed, isModerator } from './rights';
import { isKept, KEPT_DAYS } from './transcript';

interface Needs {
  data: Data;
  meetingRooms: MeetingRooms;
  notices: Notices;
  guestLanguages: GuestLanguages;
}

/** Longer than any language's code. */
const MAX_CODE_LENGTH = 35;

/** Who speaks which language, and what is written of it. */
export function addTranslationRequests(calls: MeetingRouter, needs: Needs): void {
  const { data, meetingRooms, notices, guestLanguages } = needs;
  const { meetings } = data;

  /** Answers whether the language can be translated; everybody hears of it in either case. */
  function setSpokenLanguage(
    meeting: Meeting,
    { identity }: MeetingPerson,
    language: string,
    setBy: string | null,
  ): boolean {
    // Guests can send anything as a language, and everybody is told of it.
    const about = { participant_identity: identity, language: language.slice(0, MAX_CODE_LENGTH) };
    // The check sees the whole text, the announcement only its start: 50 characters that are no
    // language are refused and told of with the first 35.
    if (!isLanguage(language)) {
      const refusal = { ...about, ok: false, reason: 'unsupported_language' };
      notices.tell(meeting, 'meeting_translation_status', refusal);
      return false;
    }
    // `setBy` is null when people declared the language themselves, otherwise the identity of
    // whoever did it for them. It is written with each declaration, so an own choice also clears
    // the earlier setter.
    const changes = { spoken_language: language, language_set_by: setBy };
    meetingRooms.followLanguages(meeting, meetings.putPerson(meeting.id, identity, changes));
    notices.tell(meeting, 'meeting_translation_status', { ...about, ok: true });
    notices.tell(meeting, 'meeting_language_declared', about);
    return true;
  }

  calls.everybody('POST', '/declare-language', async ({ meeting, person, readJson }) => {
    const language = textOf((await readJson()).language);
    const isSet = setSpokenLanguage(meeting, person, language, null);
    return isSet ? succeed() : fail(400, 'DECLARE_FAILED');
  });

  calls.everybody(
    'POST',
    '/guest-language',
    async ({ meeting, person, readJson }) => {
      const { participant_id, language } = await readJson();
      const guest = meetings.person(meeting.id, textOf(participant_id));
      // An unknown id, somebody not admitted, and people with an account or a mail address all get
      // the same 404. Only admitted guests without either can have their language set by others.
      if (guest?.state !== 'admitted' || guest.user_id || guest.email) {
        return fail(404, 'NOT_INVITED');
      }
      // The first refusal concerns the whole meeting, the second this one guest.
      if (!meeting.translation_enabled) return fail(409, 'translation_closed');
      if (!guest.is_translated) return fail(409, 'TRANSLATION_OFF');
      // The guest gets the language, while the caller's identity is only noted as the setter.
      if (!setSpokenLanguage(meeting, guest, textOf(language), person.identity)) {
        return fail(400, 'DECLARE_FAILED');
      }
      guestLanguages.tell(meeting);
      return succeed();
    },
    (person, meeting) => isAllowed(meeting.guest_language_control, person),
  );

  calls.members('POST', '/translation', async ({ meeting, person, readJson }) => {
    const { enabled, language } = await readJson();
    if (typeof enabled !== 'boolean') return fail(400, 'BAD_BODY');
    // An unsupported or missing language spreads to nothing: the switch still takes effect, and
    // the language stored before stays.
    const changed = meetings.putPerson(meeting.id, person.identity, {
      is_translated: Number(enabled),
      ...(isLanguage(textOf(language)) && { spoken_language: textOf(language) }),
    });
    meetingRooms.followLanguages(meeting, changed);
    guestLanguages.tellSwitch(meeting, person.identity);
    return succeed();
  });

  const describeSubtitles = (meeting: Meeting, person: MeetingPerson) => {
    // Translation goes before subtitles, but counts only while the meeting is live. With both
    // turned on, `use` is 'translate' during the meeting and 'subtitles' before and after it.
    const isTranslating = Boolean(meeting.translation_enabled) && meeting.status === 'live';
    const hasSubtitles = Boolean(meeting.subtitles_enabled);
    const areWordsKept = isKept(meeting);
    return succeed({
      subtitles: hasSubtitles,
      translating: isTranslating,
      use: isTranslating ? 'translate' : hasSubtitles ? 'subtitles' : 'none',
      can_change: isModerator(person),
      who_can_change: 'admins_only',
      kept: areWordsKept,
      account_keeps: areWordsKept ? 'transcript' : 'nothing',
      kept_days: KEPT_DAYS,
    });
  };

  // By this word the application knows that asking again is no use.
  const unknown = fail(404, 'meeting_not_registered');
  calls.members(
    'GET',
    '/subtitles',
    ({ meeting, person }) => describeSubtitles(meeting, person),
    () => true,
    unknown,
  );
  calls.members(
    'POST',
    '/subtitles',
    async ({ meeting, person, readJson }) => {
      const { enabled } = await readJson();
      if (typeof enabled !== 'boolean') return fail(400, 'BAD_BODY');
      // The answer is built from the updated record, since `meeting` still holds the old value.
      const changed = meetings.update(meeting.id, { subtitles_enabled: Number(enabled) });
      meetingRooms.followTranslation(changed);
      return describeSubtitles(changed, person);
    },
    isModerator,
    unknown,
  );
}
