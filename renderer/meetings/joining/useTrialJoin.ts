import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { logger } from '../../core/log';
import { MeetingErrorCodes, type MeetingJoin, type MeetingsResult } from '../../core/meetings';
import { useIsShown } from '../../core/ui';
import { MeetingsService } from '../../store';
import { joinErrorText } from './joinErrorText';

/** What leads into a meeting of which the person has only the code or a link. */
export interface MeetingEntry {
  joinCode: string;
  inviteToken?: string;
  passcode?: string;
}

/**
 * Finds out whether the person gets in, and with which meeting; its preparation follows, which joins
 * with languages. There is a field for the passcode only once the service wants one.
 */
export function useTrialJoin(options: { replace?: boolean; onJoined?(): void } = {}) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isShown = useIsShown();
  const isUnderWay = useRef(false);
  const [isJoining, setIsJoining] = useState(false);
  const [asksPasscode, setAsksPasscode] = useState(false);
  const [passcode, setPasscode] = useState('');
  const [error, setError] = useState<string | null>(null);

  async function join(joinCode: string, inviteToken: string | undefined): Promise<void> {
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setIsJoining(true);
    setError(null);
    const entry: MeetingEntry = { joinCode, passcode: passcode || undefined, inviteToken };
    const answer = await MeetingsService.getInstance().joinMeeting(entry).catch(noAnswer);
    const { success, data, error: code } = answer;
    isUnderWay.current = false;
    if (!isShown()) return;
    setIsJoining(false);
    if (success && data) {
      options.onJoined?.();
      const path = `/meetings/${encodeURIComponent(data.meetingId)}/prejoin`;
      navigate(path, { replace: options.replace, state: entry });
    } else if (code === MeetingErrorCodes.BAD_PASSCODE && !asksPasscode) {
      setAsksPasscode(true);
    } else {
      if (!code) logger.general.warn('[MeetingLink] Respuesta sin error ni datos');
      setError(joinErrorText(code, t));
    }
  }

  const changePasscode = (typed: string) => {
    setPasscode(typed);
    setError(null);
  };
  const passcodeField = asksPasscode
    ? { value: passcode, onChange: changePasscode, error }
    : undefined;
  /** For another meeting, which may want no passcode. */
  const startAnew = () => {
    changePasscode('');
    setAsksPasscode(false);
  };
  return { join, isJoining, passcodeField, error, startAnew };
}

/** One that can't be read leads nowhere, too. */
function noAnswer(error: unknown): MeetingsResult<MeetingJoin> {
  logger.general.error('[MeetingLink] La respuesta no se entiende:', error);
  return { success: false };
}
