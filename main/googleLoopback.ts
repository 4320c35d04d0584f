import { once } from 'node:events';
import { createServer } from 'node:http';
import type { DesktopShell } from '../shell/desktopShell';
import { failureMessage } from './failureMessage';

const GIVE_UP_AFTER_MS = 300_000;

/**
 * Signing in happens in the person's own browser, which comes back to a listener on this computer.
 * The page speaks the protocol and checks what came back; here only the way out and back is kept.
 */
export function registerGoogleLoopback(
  shell: DesktopShell,
  needs: { authorizationEndpoint: string },
): void {
  let current: Attempt | undefined;

  function cancelCurrent(): void {
    if (!current) return;
    console.log('[MAIN][Google] Se cancela el intento anterior');
    current.cerrar();
    current = undefined;
  }

  function end(attempt: Attempt): void {
    attempt.cerrar();
    if (current === attempt) current = undefined;
  }

  shell.ipc.handle('google:abrir-bucle', async (_sender, texts) => {
    cancelCurrent();
    try {
      const attempt = await openAttempt(texts);
      // Another one may have opened during the wait.
      cancelCurrent();
      current = attempt;
      return { success: true, volverA: attempt.volverA };
    } catch (error) {
      console.error('[MAIN][Google] No se pudo levantar el bucle local:', error);
      return { success: false, error: 'sin_bucle' };
    }
  });

  shell.ipc.handle('google:esperar', async (_sender, address) => {
    const attempt = current;
    if (!attempt) return { success: false, error: 'sin_bucle' };

    if (!isAuthorizationAddress(address, needs.authorizationEndpoint)) {
      console.error('[MAIN][Google] La dirección de autorización no es de Google');
      end(attempt);
      return { success: false, error: 'url_no_valida' };
    }
    try {
      await shell.system.openAddress(address);
    } catch (error) {
      console.error('[MAIN][Google] No se pudo abrir el navegador:', error);
      end(attempt);
      return { success: false, error: 'sin_navegador' };
    }
    try {
      return { success: true, url: await attempt.laVuelta };
    } catch (error) {
      const reason = failureMessage(error, 'desconocido');
      console.log(`[MAIN][Google] La vuelta no llegó: ${reason}`);
      return { success: false, error: reason };
    } finally {
      end(attempt);
    }
  });

  shell.ipc.handle('google:cancelar', () => {
    cancelCurrent();
    return { success: true };
  });
}

interface Attempt {
  /** Where the browser is to come back to. */
  volverA: string;
  /** The address with which it came back. */
  laVuelta: Promise<string>;
  cerrar(): void;
}

/** Listens until the browser comes back once, for five minutes at most. */
async function openAttempt(texts: BackPageTexts): Promise<Attempt> {
  const page = backPage(texts);
  const server = createServer();
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const bound = server.address();
  if (bound === null || typeof bound === 'string') {
    server.close();
    throw new Error('El bucle local no arrancó');
  }

  let cerrar = () => {};
  const laVuelta = new Promise<string>((resolve, reject) => {
    const timer = setTimeout(() => fail(new Error('PLAZO_AGOTADO')), GIVE_UP_AFTER_MS).unref();
    function stopListening(): void {
      clearTimeout(timer);
      server.close();
    }
    function fail(error: Error): void {
      stopListening();
      server.closeAllConnections();
      reject(error);
    }

    server.on('error', fail);
    server.on('request', (request, response) => {
      const target = request.url ?? '/';
      if (target === '/' || target === '/favicon.ico') {
        response.writeHead(204).end();
        return;
      }
      stopListening();
      response.on('close', () => {
        // Browsers keep spare connections open.
        server.closeAllConnections();
        resolve(`http://127.0.0.1${target}`);
      });
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page);
    });
    cerrar = () => fail(new Error('CANCELADO'));
  });
  // Perhaps nobody waits for it.
  laVuelta.catch(() => {});
  return { volverA: `http://127.0.0.1:${bound.port}`, laVuelta, cerrar };
}

function isAuthorizationAddress(address: string, authorizationEndpoint: string): boolean {
  if (!URL.canParse(address) || !URL.canParse(authorizationEndpoint)) return false;
  return address.startsWith(`https://${new URL(authorizationEndpoint).host}/`);
}

interface BackPageTexts {
  titulo: string;
  cuerpo: string;
}

/** What the person sees in the browser: that they can go back to the application. */
function backPage({ titulo, cuerpo }: BackPageTexts): string {
  const title = escapeHtml(titulo);
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>
:root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
body { display: grid; place-items: center; min-height: 100vh; margin: 0; }
main { max-width: 24rem; padding: 2rem; border: 1px solid GrayText; border-radius: 12px; text-align: center; }
h1 { margin: 0 0 0.5rem; font-size: 1.25rem; }
p { margin: 0; }
</style>
</head>
<body><main><h1>${title}</h1><p>${escapeHtml(cuerpo)}</p></main></body>
</html>
`;
}

function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}
