import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AuthStore, authService, pendingSignUpSteps } from '../../core/session';
import { Button, Input, ProductName } from '../../core/ui';
import { PageLink } from '../PageLink';
import { GoogleEntry } from './GoogleEntry';
import { ErrorLine, SignInPage } from './SignInPage';
import { SignUpFirstDialog } from './SignUpFirstDialog';
import { useNavigateWhileShown } from './useNavigateWhileShown';

export function LoginScreen() {
  const { t } = useTranslation();
  const navigate = useNavigateWhileShown();
  const isLoading = AuthStore((state) => state.isLoading);
  const error = AuthStore((state) => state.error);
  const { login, clearError } = AuthStore.getState();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [emailError, setEmailError] = useState('');
  const [googleError, setGoogleError] = useState('');
  const passwordField = useRef<HTMLInputElement>(null);
  const [mustSignUpFirst, setMustSignUpFirst] = useState(false);
  useEffect(() => clearError, [clearError]);

  async function submit(event: FormEvent) {
    event.preventDefault();
    clearError();
    setGoogleError('');
    const isAddress = authService.validateEmail(email.trim());
    setEmailError(isAddress ? '' : t('register.errors.invalidEmail'));
    if (!isAddress) return;
    if (!password) return passwordField.current?.focus();
    if (!(await login(email, password))) return;
    const steps = pendingSignUpSteps(AuthStore.getState().faltaPorHacer);
    if (steps.includes('verificar_correo')) {
      navigate('/verifica', { state: { correo: email.trim() } });
    } else navigate(steps.includes('poner_nombre') ? '/bienvenida' : '/');
  }

  return (
    <SignInPage
      title={<ProductName className="sign-in-product">{t('login.title')}</ProductName>}
      subtitle={t('login.subtitle')}
    >
      <form className="sign-in-form" noValidate onSubmit={submit}>
        <Input
          label={t('login.email')}
          type="email"
          required
          autoFocus
          autoComplete="email"
          placeholder={t('login.emailPlaceholder')}
          error={emailError}
          value={email}
          onChange={(event) => setEmail(event.target.value)}
        />
        <Input
          ref={passwordField}
          label={t('login.password')}
          labelEnd={<PageLink to="/recuperar">{t('login.forgotPassword')}</PageLink>}
          type="password"
          required
          autoComplete="current-password"
          placeholder={t('login.passwordPlaceholder')}
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
        <ErrorLine>{error}</ErrorLine>
        <Button type="submit" variant="primary" isLoading={isLoading}>
          {t('login.loginButton')}
        </Button>
      </form>
      <GoogleEntry
        error={googleError}
        onError={setGoogleError}
        disabled={isLoading}
        alFaltarCasillas={() => setMustSignUpFirst(true)}
      />
      <p className="sign-in-links">
        {t('login.noAccount')}
        <PageLink to="/register">{t('login.registerLink')}</PageLink>
      </p>
      {mustSignUpFirst && (
        <SignUpFirstDialog
          onContinue={() => navigate('/register', { state: { sinCuenta: true } })}
        />
      )}
    </SignInPage>
  );
}
