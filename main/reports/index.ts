export { elCensor } from './elCensor';
export { createInformes, type Informes, registerErrorReports } from './informes';
