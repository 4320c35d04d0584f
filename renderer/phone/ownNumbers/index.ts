export { begunWork, keepWork } from './begunWork';
export { GetANumberWizard } from './getNumber';
export { CorrectRequirementsScreen } from './requirements';
export { MyNumbersList, NumberSettings } from './settings';
export { tellOfNumbers } from './tellOfNumbers';
