import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { authService } from '../../core/session';
import { Button, Input } from '../../core/ui';
import { PageLink } from '../PageLink';
import { SignInPage } from './SignInPage';

type Request = { phase: 'asking'; error?: string } | { phase: 'busy' } | { phase: 'sent' };

export function ForgotPasswordScreen() {
  const { t } = useTranslation();
  const [email, setEmail] = useState('');
  const [request, setRequest] = useState<Request>({ phase: 'asking' });

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (request.phase === 'busy') return;
    if (!authService.validateEmail(email)) {
      return setRequest({ phase: 'asking', error: t('register.errors.invalidEmail') });
    }
    setRequest({ phase: 'busy' });
    setRequest(await send());
  }

  async function send(): Promise<Request> {
    try {
      const { preguntado } = await authService.pedirRecuperarLaContrasena(email);
      if (preguntado) return { phase: 'sent' };
    } catch (error) {
      logger.auth.error('[Recuperar] No se pudo preguntar:', error);
    }
    return { phase: 'asking', error: t('auth.errors.connection') };
  }

  return (
    <SignInPage
      title={t('forgot.title')}
      subtitle={request.phase === 'sent' ? undefined : t('forgot.body')}
    >
      {request.phase === 'sent' ? (
        <p className="sign-in-outcome" role="status">
          {t('forgot.sent')}
        </p>
      ) : (
        <form className="sign-in-form" noValidate onSubmit={submit}>
          <Input
            label={t('login.email')}
            type="email"
            required
            autoFocus
            autoComplete="email"
            placeholder={t('login.emailPlaceholder')}
            error={request.phase === 'asking' ? request.error : undefined}
            value={email}
            onChange={(event) => {
              setEmail(event.target.value);
              if (request.phase === 'asking') setRequest({ phase: 'asking' });
            }}
          />
          <Button type="submit" variant="primary" isLoading={request.phase === 'busy'}>
            {t('forgot.send')}
          </Button>
        </form>
      )}
      <p className="sign-in-links">
        <PageLink to="/login">{t('forgot.back')}</PageLink>
      </p>
    </SignInPage>
  );
}
