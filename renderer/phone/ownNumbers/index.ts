export { GetANumberWizard, orderKeys } from './getNumber';
export { CorrectRequirementsScreen } from './requirements';
export { MyNumbersList, NumberSettings } from './settings';
