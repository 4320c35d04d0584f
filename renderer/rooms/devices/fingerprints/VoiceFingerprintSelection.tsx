/*
 * Shows a dialog with a radio button for each fingerprint and one for none, or a notice when the
 * list is empty, and hands the choice to the caller once it is confirmed. The list comes live from
 * the store, while the choice is local state that holds an id, with undefined for none. While a
 * new fingerprint is being recorded, the enrollment is rendered in place of the dialog by the same
 * component, so the choice survives.
 */
import { AudioLines, Check } from 'lucide-react';
import { type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cachedDateTimeFormat } from '../../../core/times';
import { Badge, Button, Dialog, EmptyState } from '../../../core/ui';
import type { VoiceFingerprint } from './fingerprintService';
import { VoiceFingerprintStore } from './fingerprintStore';
import { VoiceFingerprintEnrollment } from './VoiceFingerprintEnrollment';
import './fingerprints.css';

interface VoiceFingerprintSelectionProps {
  /** Null for a call without a fingerprint. */
  onSelect(fingerprint: VoiceFingerprint | null): void;
  onClose(): void;
}

/** Lets the person choose the fingerprint for a call, among those that the store has loaded. */
export function VoiceFingerprintSelection(props: VoiceFingerprintSelectionProps) {
  const { onSelect, onClose } = props;
  const { t, i18n } = useTranslation();
  const fingerprints = VoiceFingerprintStore((state) => state.fingerprints);
  // Read once, at the first render: fingerprints that load later or a new default don't move the
  // choice. With an empty list it starts as undefined, the choice of none.
  const [selected, setSelected] = useState(
    () => VoiceFingerprintStore.getState().getDefaultFingerprint()?.id,
  );
  const [isEnrolling, setIsEnrolling] = useState(false);
  const group = useId();
  const list = useRef<HTMLDivElement>(null);
  // The dialog gives the focus to its first choice, which the arrows would then leave for the second.
  useLayoutEffect(() => {
    // Runs at the first showing and again after enrolling, when the radio buttons are new
    // elements. An empty list has no checked one, and nothing is focused here.
    if (!isEnrolling) list.current?.querySelector<HTMLElement>(':checked')?.focus();
  }, [isEnrolling]);
  // Has to stay below the hooks, which React needs in the same order at every render.
  if (isEnrolling) return <VoiceFingerprintEnrollment onClose={() => setIsEnrolling(false)} />;

  // No fingerprint has the id undefined, so the choice of none gives null, and so does an id that
  // has left the list since it was chosen.
  const confirm = () => onSelect(fingerprints.find(({ id }) => id === selected) ?? null);
  const dates = cachedDateTimeFormat(i18n.language, { dateStyle: 'medium' });
  return (
    <Dialog
      title={t('voiceFingerprint.selection.title')}
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" onClick={confirm}>
            {t('common.confirm')}
          </Button>
        </>
      }
    >
      <p>{t('voiceFingerprint.selection.subtitle')}</p>
      {fingerprints.length > 0 ? (
        <div
          ref={list}
          className="fingerprint-list"
          role="radiogroup"
          aria-label={t('voiceFingerprint.selection.title')}
        >
          <Choice
            group={group}
            isSelected={selected === undefined}
            onSelect={() => setSelected(undefined)}
          >
            {t('voiceFingerprint.selection.noSelection')}
          </Choice>
          {fingerprints.map(({ id, name, isDefault, createdAt }) => (
            <Choice
              key={id}
              group={group}
              isSelected={selected === id}
              onSelect={() => setSelected(id)}
            >
              <span className="fingerprint-title">
                <span dir="auto">{name}</span>
                {isDefault && <Badge>{t('voiceFingerprint.default')}</Badge>}
              </span>
              <small>
                {t('voiceFingerprint.createdAt', { date: formatDate(dates, createdAt) })}
              </small>
            </Choice>
          ))}
        </div>
      ) : (
        <EmptyState icon={<AudioLines size={28} />}>
          <strong>{t('voiceFingerprint.noFingerprints')}</strong>
          <br />
          {t('voiceFingerprint.noFingerprintsDesc')}
        </EmptyState>
      )}
      <Button variant="outline" size="sm" onClick={() => setIsEnrolling(true)}>
        {t('voiceFingerprint.createNew')}
      </Button>
    </Dialog>
  );
}

interface ChoiceProps {
  group: string;
  isSelected: boolean;
  onSelect(): void;
  children: ReactNode;
}

/**
 * The label wraps a real radio button, so a click on the text chooses too, and the shared name
 * lets the arrow keys move through the group. It keeps no state: the check mark follows once the
 * parent has changed `isSelected`.
 */
function Choice({ group, isSelected, onSelect, children }: ChoiceProps) {
  return (
    <label className="fingerprint-choice">
      <input type="radio" name={group} checked={isSelected} onChange={onSelect} />
      <span>{children}</span>
      {isSelected && <Check size={16} />}
    </label>
  );
}

/**
 * An invalid date would make `format` throw a RangeError, so a text that can't be parsed is shown
 * as it came.
 */
function formatDate(format: Intl.DateTimeFormat, createdAt: string): string {
  const date = new Date(createdAt);
  return Number.isNaN(date.getTime()) ? createdAt : format.format(date);
}
