/*
 * Holds the form for a new or an existing meeting and hands it to a save. One state object feeds
 * the fields and the contact column, which send back changes that are merged into it. The form as
 * it was at opening is kept beside it, so that a save can tell what the person changed. Two hooks
 * feed in what arrives later: the subtitle setting of an existing meeting, and further times drawn
 * for a new one.
 */
import { type FormEvent, useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate, useParams } from 'react-router';
import type { MeetingRecord } from '../../core/meetings';
import { Button, Input, TextArea, useIsShown } from '../../core/ui';
import { ContactsStore } from '../../people';
import { toSubtitlesState } from '../../rooms';
import { MeetingsService } from '../../store';
import { MeetingPage } from '../MeetingPage';
import { MeetingsStore } from '../store';
import { WithMeeting } from '../WithMeeting';
import { ContactColumn } from './ContactColumn';
import { EmailField } from './EmailField';
import { MeetingOptions } from './MeetingOptions';
import {
  formOfMeeting,
  type MeetingForm,
  newMeetingForm,
  type ProposedTimes,
  proposedDuration,
} from './meetingForm';
import { OptionalLabel } from './OptionalLabel';
import { TimeFields } from './TimeFields';
import { useSaving } from './useSaving';
import './MeetingComposer.css';

/** Plans a new meeting, or changes one. */
export function MeetingComposer() {
  const { meetingId } = useParams();
  const isShown = useIsShown();
  if (!meetingId) return <Composer isScreenShown={isShown} />;
  // The key gives another meeting a fresh Composer: the form is read from the meeting once, at
  // mount, and would otherwise stay that of the previous one.
  return (
    <WithMeeting id={meetingId} needsPeople>
      {(meeting) => <Composer key={meeting.id} meeting={meeting} isScreenShown={isShown} />}
    </WithMeeting>
  );
}

interface ComposerProps {
  meeting?: MeetingRecord;
  isScreenShown(): boolean;
}

/** What happens to the meeting meanwhile leaves the form alone. */
function Composer({ meeting, isScreenShown }: ComposerProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The router's state is null when nobody has passed times along, and a new form then starts at
  // the next quarter of an hour.
  const proposed: ProposedTimes = useLocation().state ?? {};
  const isSaving = MeetingsStore((state) => state.isSaving);
  // Has no setter, as it is the baseline against which a save compares. Were it to follow the
  // meeting, changes by others would look like changes by the person.
  const [opened] = useState(() => (meeting ? formOfMeeting(meeting) : newMeetingForm(proposed)));
  const [form, setForm] = useState<MeetingForm>(opened);
  const [isTitleMissing, setIsTitleMissing] = useState(false);
  const title = useRef<HTMLInputElement>(null);
  // Merges into the latest form rather than the rendered one, so two changes in a row both
  // survive.
  const change = useCallback(
    (changes: Partial<MeetingForm>) => setForm((before) => ({ ...before, ...changes })),
    [],
  );
  const toggleContact = useCallback(
    (id: string) =>
      setForm((before) => {
        // A copy, as the form before it must stay unchanged and the memoized column needs a new
        // set to see a difference. delete returns false for an id that wasn't there, which is then
        // added.
        const userIds = new Set(before.userIds);
        if (!userIds.delete(id)) userIds.add(id);
        return { ...before, userIds };
      }),
    [],
  );
  const save = useSaving({ meetingId: meeting?.id, opened, isScreenShown });
  useEffect(() => void ContactsStore.getState().loadContacts(), []);
  useSubtitles(meeting?.id, setForm);
  useFurtherProposals(proposed, (changes) => !meeting && change(changes));

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (form.title.trim()) return void save(form);
    setIsTitleMissing(true);
    // It may be out of sight.
    title.current?.focus();
  };
  return (
    <form className="meeting-composer" noValidate onSubmit={submit}>
      <div className="meeting-composer-fields">
        <MeetingPage
          title={t(meeting ? 'meetings.composer.editTitle' : 'meetings.composer.newTitle')}
          onBack={() => navigate(-1)}
          className="meeting-columns"
        >
          <div className="meeting-composer-main">
            <Input
              label={t('meetings.composer.title')}
              placeholder={t('meetings.composer.titlePlaceholder')}
              error={isTitleMissing ? t('meetings.composer.titleRequired') : null}
              autoFocus
              ref={title}
              value={form.title}
              onChange={(event) => {
                setIsTitleMissing(false);
                change({ title: event.target.value });
              }}
            />
            <TextArea
              label={<OptionalLabel>{t('meetings.composer.description')}</OptionalLabel>}
              placeholder={t('meetings.composer.descriptionPlaceholder')}
              rows={2}
              value={form.description}
              onChange={(event) => change({ description: event.target.value })}
            />
            <TimeFields form={form} onChange={change} />
            <EmailField form={form} onChange={change} />
            <MeetingOptions form={form} isNew={!meeting} onChange={change} />
          </div>
          <ContactColumn userIds={form.userIds} lockedIds={form.invited} onToggle={toggleContact} />
        </MeetingPage>
      </div>
      <footer>
        <div className="meeting-composer-buttons">
          <Button variant="outline" onClick={() => navigate(-1)}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" variant="primary" isLoading={isSaving}>
            {t(meeting ? 'common.save' : 'meetings.composer.create')}
          </Button>
        </div>
      </footer>
    </form>
  );
}

/** Of a meeting that exists already; what the person has chosen meanwhile stands. */
function useSubtitles(
  meetingId: string | undefined,
  setForm: (change: (before: MeetingForm) => MeetingForm) => void,
): void {
  useEffect(() => {
    if (!meetingId) return;
    // Cleared when the meeting changes or the form closes, so that a late answer is dropped.
    let isLatest = true;
    MeetingsService.getInstance()
      .getSubtitles(meetingId)
      .then(({ data }) => {
        if (!isLatest || !data) return;
        const { subtitulosPuestos: subtitles } = toSubtitlesState(data);
        setForm((before) => (before.areSubtitlesChosen ? before : { ...before, subtitles }));
      })
      .catch(() => {
        // A save leaves them as they are then.
      });
    return () => {
      isLatest = false;
    };
  }, [meetingId, setForm]);
}

/** Another time that is drawn while the form is open. */
function useFurtherProposals(
  { startsAt, endsAt }: ProposedTimes,
  onProposal: (changes: Partial<MeetingForm>) => void,
): void {
  // Text instead of the object, which may be a new one at each render. With a start of 1000 and no
  // end it reads 1000-undefined.
  const key = `${startsAt}-${endsAt}`;
  // Starts with the times the form was opened with, so the first run of the effect does nothing: a
  // new form has them already.
  const last = useRef(key);
  const follow = useEffectEvent(() => {
    // Coming back without times leaves the form as it is. With a start alone the duration stays;
    // from 10:00 to 10:10 it becomes the least one, 15 minutes.
    if (startsAt === undefined) return;
    onProposal({
      startsAt,
      ...(endsAt !== undefined && { durationMinutes: proposedDuration(startsAt, endsAt) }),
    });
  });
  useEffect(() => {
    if (last.current === key) return;
    last.current = key;
    follow();
  }, [key]);
}
