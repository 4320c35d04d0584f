export { createClient, preloadConnections } from './client';
