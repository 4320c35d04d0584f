import { Link } from 'lucide-react';
import { type FormEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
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
  const { join, isJoining, asksPasscode, error, clearError } = useTrialJoin({ replace: true });
  const [passcode, setPasscode] = useState('');
  const hasStarted = useRef(false);

  const start = useEffectEvent(() => {
    if (!joinCode || hasStarted.current) return;
    hasStarted.current = true;
    void join({ joinCode, inviteToken });
  });
  useEffect(() => start(), []);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (joinCode) void join({ joinCode, inviteToken, passcode: passcode.trim() });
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
      {asksPasscode ? (
        <form onSubmit={submit}>
          <PasscodeField
            value={passcode}
            onChange={(typed) => {
              setPasscode(typed);
              clearError();
            }}
            error={error}
          />
          <Button type="submit" variant="primary" disabled={!passcode.trim()} isLoading={isJoining}>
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
