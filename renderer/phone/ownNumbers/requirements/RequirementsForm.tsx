/*
 * Lists the requirement fields that are still open, each with its heading, its state and the input
 * that suits its kind. Answers live with the caller: `values` comes down by field id, and changes
 * go back up with that id. The ids in `missing` mark their sections as invalid, and the form
 * scrolls to the first of them.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { RequirementField } from '../../api';
import { numberReasonCode } from '../numberStatus';
import { lockedAddressParts } from './addresses';
import { RequirementAddressField } from './RequirementAddressField';
import { RequirementDocumentField } from './RequirementDocumentField';
import { RequirementFieldLabel } from './RequirementFieldLabel';
import { RequirementTextField } from './RequirementTextField';
import {
  openRequirementFields,
  type RequirementAnswer,
  type RequirementValues,
} from './requirementRules';
import { useRequirementLabel } from './useRequirementLabel';
import './RequirementsForm.css';

interface RequirementsFormProps {
  fields: readonly RequirementField[];
  values: RequirementValues;
  onChange: (fieldId: string, answer: RequirementAnswer | null) => void;
  /** The place the number was asked for; empty without one. */
  area: string;
  /** The number's country. */
  country: string;
  /** Ids of the fields that the service found missing. */
  missing?: readonly string[];
  /**
   * Tells the caller when an upload for a field starts and ends, so that it can hold back sending
   * meanwhile, as useCorrection does.
   */
  onUploading?: (fieldId: string, isUploading: boolean) => void;
}

/** Whatever the law of a country asks of the holder of a number. */
export function RequirementsForm(props: RequirementsFormProps) {
  const form = useRef<HTMLDivElement>(null);
  // Reduced to a boolean so that the effect runs when something goes missing, not on each new
  // array. Going from two missing fields to one doesn't scroll the person away from where they
  // type.
  const hasMissing = Boolean(props.missing?.length);
  // A long form may have what is missing far below.
  useEffect(() => {
    // Takes the first match in page order. An id without a section here, such as '*' or that of an
    // accepted field, marks nothing, and then nothing scrolls.
    if (hasMissing) form.current?.querySelector('section[aria-invalid=true]')?.scrollIntoView();
  }, [hasMissing]);
  return (
    <div ref={form} className="requirements">
      {openRequirementFields(props.fields).map((field) => (
        <Requirement key={field.id} {...props} field={field} />
      ))}
    </div>
  );
}

function Requirement(props: RequirementsFormProps & { field: RequirementField }) {
  const { t } = useTranslation();
  const labelOf = useRequirementLabel();
  const { field, missing = [] } = props;
  const { id, name, labelCode, state, example } = field;
  const isMissing = missing.includes(id);
  // A refusal is told even without a known reason: the general sentence stands, and the reason is
  // added after it if there is a code.
  const reason = numberReasonCode(field.reason);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend could not hold all that is said here.
    <section role="group" aria-label={name ?? labelOf(labelCode)} aria-invalid={isMissing}>
      <RequirementFieldLabel field={field} fallbackName={labelOf(labelCode)} />
      {state === 'declined' && (
        <p className="phone-error">
          {t('phoneNumbers.req.declined')}
          {reason && ` ${t(`phoneNumbers.reason.${reason}`)}`}
        </p>
      )}
      {isMissing && <p className="phone-error">{t('phoneNumbers.req.missing')}</p>}
      <RequirementInput {...props} />
      {example && (
        <p className="requirement-hint">
          {t('phoneNumbers.req.example')} <bdi lang="en">{example}</bdi>
        </p>
      )}
    </section>
  );
}

function RequirementInput(props: RequirementsFormProps & { field: RequirementField }) {
  const { t } = useTranslation();
  const { field, values, area, country, onUploading } = props;
  const { id, kind } = field;
  // Shared by all three inputs. Binding the id here means that an input knows just its own answer
  // and can't write to another field.
  const input = {
    field,
    answer: values.get(id),
    onChange: (answer: RequirementAnswer | null) => props.onChange(id, answer),
  };
  switch (kind) {
    case 'text':
      return <RequirementTextField {...input} />;
    case 'address': {
      // For a field tied to the number's area, "28013" locks the country and the postal code, and
      // "Madrid" the country and the city. A blank area, or a field that isn't tied, locks the
      // country alone.
      const lockedParts = lockedAddressParts(field, area);
      return <RequirementAddressField {...input} {...{ area, country, lockedParts }} />;
    }
    case 'document':
      return (
        <RequirementDocumentField
          {...input}
          onUploading={(isUploading) => onUploading?.(id, isUploading)}
        />
      );
    // A kind such as 'appointment' gets a notice in place of an input. isRequirementAnswered is
    // false for it whatever its value, so it counts as missing until it is accepted.
    default:
      return <p>{t('phoneNumbers.req.panelOnly')}</p>;
  }
}
