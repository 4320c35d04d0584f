export { type Answer, bytes, ok, refuse, refuseInWords } from './answers';
export { bearerToken, type Call, isRecord, textOf } from './call';
export { ensureCertificate, readCertificate } from './certificate';
export { showPage } from './pages';
export { openPlainDoor } from './plainDoor';
export { createRouter, type Router, type SignedInCall } from './router';
export { createHttpServer } from './server';
