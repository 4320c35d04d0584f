import { Info } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { AuthStore, authService, type Consents } from '../../core/session';
import { Button, Input, ProductName } from '../../core/ui';
import { PageLink } from '../PageLink';
import { ConsentChecks } from './ConsentChecks';
import { GoogleEntry } from './GoogleEntry';
import { PasswordRuleRow } from './PasswordRuleRow';
import { isStrongPassword, PASSWORD_RULES } from './passwordRules';
import { ErrorLine, SignInPage } from './SignInPage';
import { useKeptFocus } from './useKeptFocus';
import { useNavigateWhileShown } from './useNavigateWhileShown';

const DEFAULT_CONSENTS: Consents = {
  aceptaCondiciones: false,
  aceptaPrivacidad: false,
  aceptaMarketing: false,
};

export function RegisterScreen() {
  const { t } = useTranslation();
  const navigate = useNavigateWhileShown();
  const { sinCuenta }: { sinCuenta?: boolean } = useLocation().state ?? {};
  const isLoading = AuthStore((state) => state.isLoading);
  const storeError = AuthStore((state) => state.error);
  const missingConsents = AuthStore((state) => state.casillasQueFaltan);
  const { register, clearError } = AuthStore.getState();
  const [email, setEmail] = useState('');
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [arePasswordsShown, setArePasswordsShown] = useState(false);
  const [consents, setConsents] = useState(DEFAULT_CONSENTS);
  const [emailError, setEmailError] = useState('');
  const [ownError, setOwnError] = useState('');
  const [googleError, setGoogleError] = useState('');
  const hasEmptyField = [email, password, confirmation].some((text) => !text.trim());
  useKeptFocus(isLoading);
  useEffect(() => clearError, [clearError]);

  async function submit(event: FormEvent) {
    event.preventDefault();
    clearError();
    setOwnError('');
    const isAddress = authService.validateEmail(email);
    setEmailError(isAddress ? '' : t('register.errors.invalidEmail'));
    if (!isAddress) return;
    if (!isStrongPassword(password)) {
      return setOwnError(t('register.errors.passwordRequirements'));
    }
    if (password !== confirmation) return setOwnError(t('register.errors.passwordMismatch'));
    if (!checkConsents()) return;
    const correo = email.trim();
    if (await register(correo, password, consents)) navigate('/verifica', { state: { correo } });
  }

  function checkConsents(): boolean {
    const isAccepted = consents.aceptaCondiciones && consents.aceptaPrivacidad;
    setOwnError(isAccepted ? '' : t('legal.mustAccept'));
    return isAccepted;
  }

  return (
    <SignInPage
      title={t('register.title')}
      subtitle={<Trans i18nKey="register.subtitle" components={{ brand: <ProductName /> }} />}
    >
      {sinCuenta && (
        <p className="sign-in-info">
          <Info size={16} />
          {t('legal.needAccountFirst')}
        </p>
      )}
      <form className="sign-in-form sign-in-form-long" noValidate onSubmit={submit}>
        <Input
          label={t('register.email')}
          type="email"
          required
          autoFocus
          autoComplete="email"
          placeholder={t('register.emailPlaceholder')}
          error={emailError}
          value={email}
          disabled={isLoading}
          onChange={(event) => setEmail(event.target.value)}
        />
        <Input
          label={t('register.password')}
          type="password"
          required
          autoComplete="new-password"
          placeholder={t('register.passwordRules.minLength')}
          value={password}
          disabled={isLoading}
          passwordShown={arePasswordsShown}
          onPasswordShownChange={setArePasswordsShown}
          onChange={(event) => setPassword(event.target.value)}
        />
        {password && (
          <ul className="password-rules">
            {PASSWORD_RULES.map(({ text, isMet }) => (
              <PasswordRuleRow key={text} passed={isMet(password)} text={t(text)} />
            ))}
          </ul>
        )}
        <Input
          label={t('register.confirmPassword')}
          type="password"
          required
          autoComplete="new-password"
          placeholder={t('register.confirmPasswordPlaceholder')}
          value={confirmation}
          disabled={isLoading}
          passwordShown={arePasswordsShown}
          onChange={(event) => setConfirmation(event.target.value)}
        />
        <ConsentChecks
          valor={consents}
          alCambiar={setConsents}
          queFaltan={missingConsents}
          disabled={isLoading}
        />
        <ErrorLine>{ownError || storeError}</ErrorLine>
        <Button
          type="submit"
          variant="primary"
          isLoading={isLoading}
          disabled={hasEmptyField && !isLoading}
        >
          {t('register.createAccount')}
        </Button>
      </form>
      <GoogleEntry
        error={googleError}
        onError={setGoogleError}
        consentimientos={consents}
        puedeEntrar={checkConsents}
        disabled={isLoading}
      />
      <p className="sign-in-links">
        {t('register.haveAccount')}
        <PageLink to="/login">{t('register.loginLink')}</PageLink>
      </p>
    </SignInPage>
  );
}
