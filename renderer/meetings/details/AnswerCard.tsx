import { Check, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord, MeetingRsvp } from '../../core/meetings';
import { MeetingsStore } from '../store';
import './AnswerCard.css';

interface AnswerCardProps {
  meeting: MeetingRecord;
  onFailure(text: string): void;
}

/** Whether the person will come. */
export function AnswerCard({ meeting, onFailure }: AnswerCardProps) {
  const { t } = useTranslation();
  const choiceOf = (answer: MeetingRsvp, icon?: ReactNode) => ({
    icon,
    label: t(`meetings.rsvp.${answer}`),
    look: answer,
    isActive: meeting.myRsvp === answer,
    onClick: async () => {
      const isSent = await MeetingsStore.getState().setRsvp(meeting.id, answer);
      if (!isSent) onFailure(t('meetings.errors.rsvpFailed'));
    },
  });
  return (
    <section className="card meeting-answer">
      <h2>{t('meetings.details.willYouAttend')}</h2>
      <div>
        <ToggleChoice {...choiceOf('accepted', <Check size={16} />)} />
        <ToggleChoice {...choiceOf('tentative')} />
        <ToggleChoice {...choiceOf('declined', <X size={16} />)} />
      </div>
    </section>
  );
}

interface ToggleChoiceProps {
  icon?: ReactNode;
  label: string;
  look: MeetingRsvp;
  isActive: boolean;
  onClick(): void;
}

function ToggleChoice({ icon, label, look, isActive, onClick }: ToggleChoiceProps) {
  return (
    <button
      type="button"
      className={`toggle-choice toggle-choice-${look}`}
      aria-pressed={isActive}
      onClick={onClick}
    >
      {icon}
      {label}
    </button>
  );
}
