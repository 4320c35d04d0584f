export { AppFrame } from './AppFrame';
export { readSidebarCollapsed } from './sidebarCollapsed';
