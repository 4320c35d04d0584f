export { GetANumberWizard } from './GetANumberWizard';
export { orderKeys } from './orderKeys';
export { useIsOrderPending } from './useIsOrderPending';
export type { WizardState } from './wizardState';
