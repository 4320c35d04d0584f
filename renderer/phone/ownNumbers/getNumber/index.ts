export { GetANumberWizard } from './GetANumberWizard';
export { orderKeys } from './orderKeys';
