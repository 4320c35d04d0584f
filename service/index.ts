export { AUTHORIZATION_PATH, IDENTITY_CLIENT_ID, TOKEN_PATH } from './account';
export { type Service, type ServiceOptions, startService } from './service';
