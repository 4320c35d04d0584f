import type {
  AvailableNumber,
  CountryOffer,
  CountryOfferType,
  NumberApproval,
  NumberOrder,
  PhoneErrorCode,
  PhoneNumber,
  RequirementsSet,
} from '../../api';
import { buildRequirementAnswers, type RequirementValues } from '../requirements';
import type { OrderOutcome } from './orderOutcome';

export type WizardStep = 'offer' | 'near' | 'pick' | 'requirements' | 'confirm' | 'done';

export interface WizardState {
  step: WizardStep;
  loading: boolean;
  error: PhoneErrorCode | null;
  notice: 'number_taken' | null;
  /** Null until they are loaded. */
  offers: CountryOffer[] | null;
  approvals: NumberApproval[];
  /** The order is on its way. */
  ordering: boolean;
  country: string;
  offer: CountryOfferType | null;
  area: string;
  /** The one for which the requirements and their answers were gathered. */
  lastArea: string;
  /** Null while they are loaded, and after a failure. */
  available: AvailableNumber[] | null;
  /** A number, or "any". */
  choice: string | null;
  requirements: RequirementsSet | null;
  values: RequirementValues;
  /** Ids of the fields that the service found missing. */
  missing: string[];
  ordered: PhoneNumber | null;
  /** The last order may be sent again, under its key. */
  canRetry: boolean;
  /** Nobody knows whether the service took the last order. */
  isUnanswered: boolean;
}

/** What is dropped with another country or another area. */
export const NOTHING_ANSWERED = {
  requirements: null,
  values: new Map(),
  missing: [],
} satisfies Partial<WizardState>;

export const WIZARD_START: WizardState = {
  ...NOTHING_ANSWERED,
  step: 'offer',
  loading: false,
  error: null,
  notice: null,
  offers: null,
  approvals: [],
  ordering: false,
  country: '',
  offer: null,
  area: '',
  lastArea: '',
  available: null,
  choice: null,
  ordered: null,
  canRetry: false,
  isUnanswered: false,
};

export function getANumberSteps(offer: CountryOfferType): WizardStep[] {
  const { needsLocalAddress, needsDocuments } = offer;
  return [
    'offer',
    ...(needsLocalAddress ? (['near'] as const) : []),
    'pick',
    ...(needsDocuments ? (['requirements'] as const) : []),
    'confirm',
  ];
}

export function needsForm({ offer, requirements }: WizardState): boolean {
  return Boolean(offer?.needsDocuments && requirements && !requirements.alreadyApproved);
}

/** Null leads out of the wizard. */
export function stepBefore(state: WizardState): WizardStep | null {
  switch (state.step) {
    case 'near':
      return 'offer';
    case 'pick':
      return state.offer?.needsLocalAddress ? 'near' : 'offer';
    case 'requirements':
      return 'pick';
    case 'confirm':
      return needsForm(state) ? 'requirements' : 'pick';
    default:
      return null;
  }
}

/** Everything of the order but its key. */
export function buildOrder(state: WizardState): Omit<NumberOrder, 'idempotencyKey'> | null {
  const { country, offer, choice, area, requirements, values } = state;
  if (!offer) return null;
  return {
    country,
    type: offer.type,
    number: choice && choice !== 'any' ? choice : undefined,
    near: offer.needsLocalAddress ? area : undefined,
    requirements:
      requirements && needsForm(state)
        ? buildRequirementAnswers(requirements.fields, values)
        : undefined,
  };
}

/** Where the answer to the order leads from here. */
export function afterOrder(state: WizardState, outcome: OrderOutcome): Partial<WizardState> {
  const answered = { isUnanswered: false };
  switch (outcome.next) {
    case 'done':
      return { ...answered, step: 'done', ordered: outcome.number };
    case 'pick_again':
      return { ...answered, step: 'pick', notice: outcome.because };
    case 'fix_requirements':
      return needsForm(state)
        ? { ...answered, step: 'requirements', missing: outcome.missing }
        : { ...answered, error: 'requirements_incomplete' };
    case 'retry_same_key':
      return {
        isUnanswered: state.isUnanswered || outcome.mayBeTaken,
        error: outcome.code,
        canRetry: true,
      };
    case 'stop':
      return { ...answered, error: outcome.code };
  }
}
