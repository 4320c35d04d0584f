export { AUTHORIZATION_PATH, IDENTITY_CLIENT_ID, TOKEN_PATH } from './identityProvider';
export { type Service, type ServiceOptions, startService } from './service';
