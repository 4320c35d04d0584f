import {
  GOOGLE_AUTH_ENDPOINT,
  GOOGLE_CLIENT_ID,
  GOOGLE_CLIENT_SECRET,
  GOOGLE_TOKEN_ENDPOINT,
} from '../constants';
import { desktopApi, hasDesktop } from '../desktop';
import { readUrl } from '../helpers';
import { logger } from '../log';
import { asRecord, asTexts, nonEmptyText, safeJsonParse, timedFetch } from '../net';

const PKCE_VERIFIER_BYTES = 64;
const PKCE_STATE_BYTES = 32;
const SCOPES = ['openid', 'email', 'profile'];
/** The person changed their mind, or let the time run out. */
const GIVEN_UP = ['CANCELADO', 'PLAZO_AGOTADO'];

export type GoogleSignInResult =
  { tipo: 'token'; idToken: string } | { tipo: 'cancelado' } | { tipo: 'fallo'; motivo: string };

interface BackPageTexts {
  titulo: string;
  cuerpo: string;
}

/**
 * Gets an identity token: the authorization-code grant with PKCE (RFC 7636), in the person's own
 * browser, which comes back to this computer (RFC 8252). Its secrets live no longer than the attempt.
 */
export async function GoogleSignIn(texts: BackPageTexts): Promise<GoogleSignInResult> {
  if (!hasDesktop()) return failed('sin_puente');
  const loopback = await desktopApi.google.abrirBucle(texts);
  if (!loopback.success) return failed(loopback.error);
  const { volverA } = loopback;

  const verificador = randomText(PKCE_VERIFIER_BYTES);
  const estado = randomText(PKCE_STATE_BYTES);
  const back = await visitBrowser(volverA, verificador, estado);
  if (!back.success) {
    return GIVEN_UP.includes(back.error ?? '') ? { tipo: 'cancelado' } : failed(back.error);
  }

  const vuelta = readGoogleReturn(back.url, estado);
  if (vuelta.tipo === 'ajena') {
    logger.auth.error('[Google] Una vuelta con un estado que no es el nuestro');
    return failed('estado_ajeno');
  }
  if (vuelta.tipo === 'rechazo') {
    return vuelta.motivo === 'access_denied' ? { tipo: 'cancelado' } : failed(vuelta.motivo);
  }

  const exchange = await exchangeGoogleCode({
    clienteId: GOOGLE_CLIENT_ID,
    codigo: vuelta.codigo,
    verificador,
    volverA,
    clienteSecreto: GOOGLE_CLIENT_SECRET,
  });
  switch (exchange.tipo) {
    case 'token':
      return exchange;
    case 'sin_respuesta':
      return failed('sin_respuesta');
    case 'rechazo':
      return failed(exchange.motivo);
  }
}

function buildGoogleAuthUrl(request: {
  clienteId: string;
  volverA: string;
  desafio: string;
  estado: string;
}): string {
  const query = new URLSearchParams({
    client_id: request.clienteId,
    redirect_uri: request.volverA,
    response_type: 'code',
    scope: SCOPES.join(' '),
    code_challenge: request.desafio,
    code_challenge_method: 'S256',
    state: request.estado,
    prompt: 'select_account',
  });
  return `${GOOGLE_AUTH_ENDPOINT}?${query}`;
}

/** Nothing of an answer is looked at before it has proved to be the one to this attempt. */
function readGoogleReturn(
  address: string,
  expectedState: string,
): { tipo: 'codigo'; codigo: string } | { tipo: 'rechazo'; motivo: string } | { tipo: 'ajena' } {
  const query = readUrl(address)?.searchParams;
  if (!expectedState || query?.get('state') !== expectedState) return { tipo: 'ajena' };
  const error = query.get('error');
  if (error) return { tipo: 'rechazo', motivo: error };
  const codigo = query.get('code');
  return codigo ? { tipo: 'codigo', codigo } : { tipo: 'rechazo', motivo: 'sin_codigo' };
}

async function exchangeGoogleCode(request: {
  clienteId: string;
  codigo: string;
  verificador: string;
  volverA: string;
  clienteSecreto?: string;
}): Promise<
  | { tipo: 'token'; idToken: string }
  | { tipo: 'sin_respuesta' }
  | { tipo: 'rechazo'; motivo: string }
> {
  const form = new URLSearchParams({
    client_id: request.clienteId,
    code: request.codigo,
    code_verifier: request.verificador,
    grant_type: 'authorization_code',
    redirect_uri: request.volverA,
  });
  if (request.clienteSecreto) form.set('client_secret', request.clienteSecreto);

  let response: Response;
  let body: Record<string, unknown>;
  try {
    response = await timedFetch(GOOGLE_TOKEN_ENDPOINT, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: form.toString(),
    });
    body = asRecord(safeJsonParse(await response.text()));
  } catch {
    return { tipo: 'sin_respuesta' };
  }
  const { error, error_description, id_token } = body;
  if (!response.ok) {
    const code = nonEmptyText(error) ?? `http_${response.status}`;
    return { tipo: 'rechazo', motivo: asTexts([code, error_description]).join(': ') };
  }
  const idToken = nonEmptyText(id_token);
  return idToken ? { tipo: 'token', idToken } : { tipo: 'rechazo', motivo: 'sin_id_token' };
}

/** Sends the person to the provider, and waits for the address with which the browser returns. */
async function visitBrowser(volverA: string, verificador: string, estado: string) {
  try {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verificador));
    const desafio = toBase64Url(new Uint8Array(digest));
    const address = buildGoogleAuthUrl({ clienteId: GOOGLE_CLIENT_ID, volverA, desafio, estado });
    return await desktopApi.google.esperar(address);
  } catch (error) {
    // Nobody would ever come back to the listener.
    await desktopApi.google.cancelar().catch(() => {});
    throw error;
  }
}

function failed(motivo = 'desconocido'): GoogleSignInResult {
  return { tipo: 'fallo', motivo };
}

function randomText(byteCount: number): string {
  return toBase64Url(crypto.getRandomValues(new Uint8Array(byteCount)));
}

function toBase64Url(bytes: Uint8Array): string {
  const base64 = btoa(String.fromCharCode(...bytes));
  return base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
}
