export { AccountRouter } from './AccountRouter';
export { AppRoutes } from './AppRoutes';
