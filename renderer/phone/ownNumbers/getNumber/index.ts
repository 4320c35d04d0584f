export { GetANumberWizard } from './GetANumberWizard';
