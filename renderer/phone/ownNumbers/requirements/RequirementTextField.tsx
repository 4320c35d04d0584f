/*
 * Takes typed answers to a requirement: a text box, a choice from allowed values, or one box for
 * each named part. The answer comes in from the parent and each change goes straight back through
 * onChange, so nothing is stored here. Rule problems are shown beside the box but don't stop the
 * change from being passed on.
 */
import { useTranslation } from 'react-i18next';
import { Input, Select } from '../../../core/ui';
import type { RequirementField } from '../../api';
import { type RequirementAnswer, validateRequirementValue } from './requirementRules';

export interface RequirementInputProps {
  field: RequirementField;
  answer: RequirementAnswer | null | undefined;
  /**
   * A cleared text box hands over an empty string, not null; both count as unanswered in
   * requirementRules.
   */
  onChange: (answer: RequirementAnswer | null) => void;
}

const NAMED_PARTS = ['name', 'business_name', 'phone'] as const;

export function RequirementTextField(props: RequirementInputProps) {
  const { t } = useTranslation();
  const { field, answer, onChange } = props;
  const { name, parts, rules } = field;
  // Parts go before rules: such a field is neither checked against its rules nor offered its
  // allowed values here.
  if (parts) return <Parts {...props} parts={parts} />;
  const text = typeof answer === 'string' ? answer : '';
  const label = name ?? t('phoneNumbers.req.labels.generic');
  if (rules.allowedValues) {
    const values = rules.allowedValues.map((value) => ({ value, label: value }));
    const options = [{ value: '', label: t('phoneNumbers.req.choose') }, ...values];
    return <Select label={label} options={options} value={text} onChange={onChange} />;
  }
  // Checked on each render: with a minLength of 9, "12345" shows too_short, while blanks alone
  // show nothing.
  const problem = validateRequirementValue(field, text);
  return (
    <Input
      aria-label={label}
      autoComplete="off"
      maxLength={rules.maxLength ?? undefined}
      value={text}
      error={problem && t(`phoneNumbers.req.rule.${problem}`)}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

function Parts({ parts, answer, onChange }: RequirementInputProps & { parts: string[] }) {
  const { t } = useTranslation();
  // Each change copies these texts and replaces one part, so typing a phone after { name: 'Ana' }
  // keeps the name.
  const texts = answer && typeof answer === 'object' ? answer : {};
  return parts.map((part) => {
    // An unknown part is labelled 'generic', yet its text is still stored under its own name.
    const name = NAMED_PARTS.find((known) => known === part) ?? 'generic';
    const isPhone = part === 'phone';
    return (
      <Input
        key={part}
        label={t(`phoneNumbers.req.parts.${name}`)}
        autoComplete="off"
        {...(isPhone && { type: 'tel', dir: 'ltr', placeholder: '+34600111222' })}
        value={texts[part] ?? ''}
        onChange={(event) => onChange({ ...texts, [part]: event.target.value })}
      />
    );
  });
}
