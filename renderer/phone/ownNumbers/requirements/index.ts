export { CorrectRequirementsScreen } from './CorrectRequirementsScreen';
export { RequirementsForm } from './RequirementsForm';
export {
  buildRequirementAnswers,
  missingRequirementIds,
  panelOnlyFields,
  type RequirementAnswer,
  type RequirementValues,
} from './requirementRules';
