import { Hash, KeyRound, Link } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatMeetingCode, type MeetingRecord } from '../../core/meetings';
import { Button } from '../../core/ui';
import { CopyableField, CopyMark } from './CopyableField';
import { invitationText } from './invitationText';
import { useCopying } from './useCopying';
import './MeetingShareCard.css';

interface MeetingShareCardProps {
  meeting: MeetingRecord;
  /** Only for who organizes the meeting. */
  onRegeneratePasscode?(): Promise<unknown>;
  /** The meeting asks for a passcode that this computer doesn't know. */
  hayContrasenaFuera?: boolean;
}

/** All that brings others into the meeting, ready to be sent. */
export function MeetingShareCard(props: MeetingShareCardProps) {
  const { meeting, onRegeneratePasscode, hayContrasenaFuera = false } = props;
  const { joinUrl, joinCode, passcode, guestsAllowed } = meeting;
  const { t, i18n } = useTranslation();
  const { copy, outcomeOf } = useCopying<'all' | 'link' | 'code' | 'passcode'>();
  const all = outcomeOf('all');
  const copyAllText = {
    copied: t('meetings.share.copied'),
    failed: t('meetings.share.copyFailed'),
    ready: t('meetings.share.copyAll'),
  }[all ?? 'ready'];
  return (
    <section className="card meeting-share">
      <header>
        <h2>{t('meetings.share.title')}</h2>
        <Button
          variant="outline"
          size="sm"
          onClick={() => copy('all', invitationText(meeting, i18n.language))}
        >
          <CopyMark outcome={all} />
          {copyAllText}
        </Button>
      </header>
      <CopyableField
        icon={<Link size={16} />}
        label={t('meetings.share.link')}
        display={joinUrl}
        outcome={outcomeOf('link')}
        onCopy={() => copy('link', joinUrl)}
      />
      <div className="meeting-share-codes">
        <CopyableField
          icon={<Hash size={16} />}
          label={t('meetings.share.code')}
          display={formatMeetingCode(joinCode)}
          outcome={outcomeOf('code')}
          onCopy={() => copy('code', joinCode)}
          isCode
        />
        {passcode && (
          <CopyableField
            icon={<KeyRound size={16} />}
            label={t('meetings.share.passcode')}
            display={passcode}
            outcome={outcomeOf('passcode')}
            onCopy={() => copy('passcode', passcode)}
            isCode
          />
        )}
      </div>
      {!passcode && hayContrasenaFuera && (
        <p className="meeting-share-warning">{t('meetings.share.passcodeNotHere')}</p>
      )}
      {onRegeneratePasscode && (
        <PasscodeChange
          hasPasscode={Boolean(passcode) || hayContrasenaFuera}
          onChange={onRegeneratePasscode}
        />
      )}
      <p>{t(guestsAllowed ? 'meetings.share.guestsHint' : 'meetings.share.noGuestsHint')}</p>
    </section>
  );
}

function PasscodeChange(props: { hasPasscode: boolean; onChange(): Promise<unknown> }) {
  const { t } = useTranslation();
  const [isChanging, setIsChanging] = useState(false);
  const change = async () => {
    setIsChanging(true);
    await props.onChange();
    setIsChanging(false);
  };
  return (
    <div>
      <Button variant="link" size="sm" isLoading={isChanging} onClick={change}>
        {t(props.hasPasscode ? 'meetings.share.regenerate' : 'meetings.share.createPasscode')}
      </Button>
      <p>{t('meetings.share.regenerateHint')}</p>
    </div>
  );
}
