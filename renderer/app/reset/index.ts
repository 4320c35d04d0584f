export { fetchProfileNeeds } from './fetchProfileNeeds';
export { repairReadState, repairSelfChat } from './repairs';
export { resetSessionData } from './resetSessionData';
