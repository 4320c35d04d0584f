import { type FormEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { AuthStore, authService } from '../../core/session';
import { Button, Input, useIsShown } from '../../core/ui';
import { listen } from '../listen';
import { BackToSignIn } from './BackToSignIn';
import { emailVerifiedState } from './emailVerifiedState';
import { SignInPage } from './SignInPage';

export const VERIFY_POLL_MS = 5000;

interface VerifyEmailScreenProps {
  /** Where the link was sent; may be empty. */
  correo: string;
  alVerificarse(): void;
}

/** Waits until the person has opened the link in their mail. */
export function VerifyEmailScreen({ correo, alVerificarse }: VerifyEmailScreenProps) {
  const { t } = useTranslation();
  const [running, setRunning] = useState<'check' | 'resend' | null>(null);
  const [status, setStatus] = useState('');
  const [isEmailOpen, setIsEmailOpen] = useState(false);
  const [newEmail, setNewEmail] = useState('');
  const [sentTo, setSentTo] = useState(correo);
  const [emailError, setEmailError] = useState('');
  const isShown = useIsShown();
  const isLooking = useRef(false);

  /** Answers whether the person may go on; nothing once the screen has closed. */
  async function look(): Promise<boolean | undefined> {
    isLooking.current = true;
    try {
      const answer = await authService.validateToken();
      if (!isShown()) return undefined;
      // Else it would never be confirmed.
      if (!answer.valid && answer.reason === 'refused') {
        void AuthStore.getState().laSesionYaNoVale();
      }
      if (!answer.valid || emailVerifiedState(answer.crudo) === 'no') return false;
      alVerificarse();
      return true;
    } catch (error) {
      logger.auth.warn('[Verificación] No se pudo comprobar:', error);
      return false;
    } finally {
      isLooking.current = false;
    }
  }

  async function check() {
    setStatus('');
    setRunning('check');
    if ((await look()) === false) setStatus(t('verify.stillNot'));
    setRunning(null);
  }

  async function resend(event: FormEvent) {
    event.preventDefault();
    setStatus('');
    const address = newEmail.trim();
    const isAddress = !address || authService.validateEmail(address);
    setEmailError(isAddress ? '' : t('register.errors.invalidEmail'));
    if (!isAddress) return;
    setRunning('resend');
    try {
      const answer = await authService.reenviarLaVerificacion(address || undefined);
      if (!isShown()) return;
      if (answer.success && answer.yaEstaVerificada) return alVerificarse();
      if (answer.success) {
        setStatus(t('verify.resent'));
        if (address) setSentTo(address);
        setIsEmailOpen(false);
      } else if (answer.correoOcupado) setStatus(t('verify.emailTaken'));
      else setStatus(t(answer.dominioNoValido ? 'verify.badDomain' : 'verify.notSent'));
    } catch (error) {
      logger.auth.error('[Verificación] No se pudo reenviar:', error);
      setStatus(t('auth.errors.connection'));
    } finally {
      setRunning(null);
    }
  }

  const lookSilently = useEffectEvent(() => {
    if (!isLooking.current) void look();
  });
  useEffect(() => repeatWhileVisible(VERIFY_POLL_MS, () => lookSilently()), []);

  return (
    <SignInPage title={t('verify.title')} subtitle={t('verify.body', { email: sentTo })}>
      <form className="sign-in-form" noValidate onSubmit={resend}>
        <p className="sign-in-hint">{t('verify.spam')}</p>
        <Button
          variant="primary"
          isLoading={running === 'check'}
          disabled={running === 'resend'}
          onClick={check}
        >
          {t('verify.checkAgain')}
        </Button>
        {isEmailOpen && (
          <Input
            aria-label={t('login.email')}
            type="email"
            autoFocus
            autoComplete="email"
            placeholder={sentTo}
            error={emailError}
            value={newEmail}
            onChange={(event) => setNewEmail(event.target.value)}
          />
        )}
        <Button
          type="submit"
          variant="outline"
          isLoading={running === 'resend'}
          disabled={running === 'check'}
        >
          {t('verify.resend')}
        </Button>
        {!isEmailOpen && (
          <Button variant="link" size="sm" onClick={() => setIsEmailOpen(true)}>
            {t('verify.wrongEmail')}
          </Button>
        )}
        <p className="sign-in-status" role="status">
          {status}
        </p>
      </form>
      <BackToSignIn />
    </SignInPage>
  );
}

/** Also at once when the window shows again. Answers how to stop. */
function repeatWhileVisible(intervalMs: number, act: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
  };
  const start = () => {
    timer ??= setInterval(act, intervalMs);
  };
  start();
  const remove = listen(document, 'visibilitychange', () => {
    if (document.visibilityState !== 'visible') return stop();
    act();
    start();
  });
  return () => {
    remove();
    stop();
  };
}
