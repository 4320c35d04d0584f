import { Link } from 'lucide-react';
import { type FormEvent, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { formatMeetingCode } from '../../core/meetings';
import { Button, Spinner } from '../../core/ui';
import { PasscodeField } from './PasscodeField';
import { type MeetingEntry, useTrialJoin } from './useTrialJoin';
import './MeetingLinkScreen.css';

/** Where a link to a meeting leads that was opened on this computer. */
export function MeetingLinkScreen() {
  const { key, state } = useLocation();
  // Another link may be opened while this one asks for a passcode, or leads nowhere.
  return <Entrance key={key} {...(state as Partial<MeetingEntry> | null)} />;
}

function Entrance({ joinCode, inviteToken }: Partial<MeetingEntry>) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Nobody comes back to this screen: it would only lead on again.
  const { join, isJoining, passcodeField, error } = useTrialJoin({ replace: true });
  const hasStarted = useRef(false);

  const start = useEffectEvent(() => {
    if (!joinCode || hasStarted.current) return;
    hasStarted.current = true;
    void join(joinCode, inviteToken);
  });
  useEffect(() => start(), []);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (joinCode) void join(joinCode, inviteToken);
  };
  const problem = joinCode ? error : t('meetings.errors.linkIncomplete');
  return (
    <div className="meeting-link">
      {joinCode && (
        <p className="meeting-link-code">
          <Link size={16} />
          {formatMeetingCode(joinCode)}
        </p>
      )}
      {passcodeField ? (
        <form onSubmit={submit}>
          <PasscodeField {...passcodeField} />
          <Button
            type="submit"
            variant="primary"
            disabled={!passcodeField.value}
            isLoading={isJoining}
          >
            {t('meetings.actions.join')}
          </Button>
        </form>
      ) : problem ? (
        <>
          <p role="alert">{problem}</p>
          <Button variant="outline" onClick={() => navigate('/meetings')}>
            {t('common.back')}
          </Button>
        </>
      ) : (
        <Spinner size={48} />
      )}
    </div>
  );
}
