import { Video } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate, useParams } from 'react-router';
import { isolateText } from '../../core/language';
import type { MeetingRecord } from '../../core/meetings';
import { AuthStore } from '../../core/session';
import { Button, ConfirmDialog, Toast, useToast } from '../../core/ui';
import { formatLongDate, formatTimeRange } from '../dates';
import { formatMeetingDuration } from '../formatMeetingDuration';
import { MeetingPage } from '../MeetingPage';
import { isMeetingOver, MeetingsStore } from '../store';
import { WithMeeting } from '../WithMeeting';
import { MeetingShareCard } from './MeetingShareCard';
import { useHiddenPasscode } from './useHiddenPasscode';
import './MeetingDetailsScreen.css';

/** One meeting, and all that the person can do with it. */
export function MeetingDetailsScreen() {
  const { meetingId = '' } = useParams();
  return (
    <WithMeeting id={meetingId} rereads>
      {(meeting) => <MeetingDetails key={meeting.id} meeting={meeting} />}
    </WithMeeting>
  );
}

function MeetingDetails({ meeting }: { meeting: MeetingRecord }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const myId = AuthStore((state) => state.user?.id);
  const isMine = Boolean(myId) && meeting.organizerUserId === myId;
  const isCancelled = meeting.status === 'cancelled';
  const hiddenPasscode = useHiddenPasscode(meeting);
  const regeneratePasscode = () => MeetingsStore.getState().regeneratePasscode(meeting.id);
  const { organizerName: name } = meeting;
  return (
    <MeetingPage
      title={meeting.title}
      about={name && t('meetings.details.organizedBy', { name })}
      onBack={() => navigate('/meetings')}
      actions={isMine && !isCancelled && <CancelButton id={meeting.id} />}
      className="meeting-details"
    >
      {isCancelled && (
        <p className="meeting-details-cancelled">{t('meetings.details.cancelledNotice')}</p>
      )}
      <TimeCard meeting={meeting} />
      {!isCancelled && (
        <MeetingShareCard
          meeting={meeting}
          onRegeneratePasscode={isMine ? regeneratePasscode : undefined}
          hayContrasenaFuera={hiddenPasscode}
        />
      )}
    </MeetingPage>
  );
}

function TimeCard({ meeting }: { meeting: MeetingRecord }) {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  const { id, startsAt, endsAt, description } = meeting;
  const duration = isolateText(formatMeetingDuration(startsAt, endsAt));
  const canJoin = meeting.status !== 'cancelled' && !isMeetingOver(meeting);
  return (
    <section className="card meeting-time">
      <div>
        <div>
          <h2>{formatLongDate(startsAt, i18n.language)}</h2>
          <p>{`${formatTimeRange(startsAt, endsAt, i18n.language)} (${duration})`}</p>
        </div>
        {canJoin && (
          <Button
            variant="primary"
            onClick={() => navigate(`/meetings/${encodeURIComponent(id)}/prejoin`)}
          >
            <Video size={18} />
            {t('meetings.actions.join')}
          </Button>
        )}
      </div>
      {description && <p dir="auto">{description}</p>}
    </section>
  );
}

function CancelButton({ id }: { id: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { toast, hideToast, showError } = useToast();
  const [isAsking, setIsAsking] = useState(false);
  const cancel = async () => {
    setIsAsking(false);
    if (await MeetingsStore.getState().cancelMeeting(id)) navigate('/meetings');
    else showError(t('meetings.errors.cancelFailed'));
  };
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        className="meeting-cancel"
        onClick={() => setIsAsking(true)}
      >
        {t('meetings.actions.cancel')}
      </Button>
      <ConfirmDialog
        visible={isAsking}
        type="warning"
        title={t('meetings.details.cancelTitle')}
        message={t('meetings.details.cancelMessage')}
        confirmText={t('meetings.actions.cancel')}
        cancelText={t('common.back')}
        onConfirm={cancel}
        onCancel={() => setIsAsking(false)}
      />
      <Toast {...toast} onHide={hideToast} />
    </>
  );
}
