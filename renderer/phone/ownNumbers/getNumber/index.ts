export { GetANumberWizard } from './GetANumberWizard';
export type { WizardState } from './wizardState';
