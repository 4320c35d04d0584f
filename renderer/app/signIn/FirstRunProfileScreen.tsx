import { type FormEvent, type ReactNode, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useOfferedLanguages } from '../../core/configuration';
import { formatLocale } from '../../core/helpers';
import { changeAppLanguage } from '../../core/language';
import { logger } from '../../core/log';
import { parseLanguageCode } from '../../core/net';
import { AuthStore, authService, sessionSignal } from '../../core/session';
import { Button, Input } from '../../core/ui';
import { BackToSignIn } from './BackToSignIn';
import { missingProfileFields, USERNAME_MAX_LENGTH, USERNAME_MIN_LENGTH } from './profileRules';
import { ErrorLine, SignInPage } from './SignInPage';
import { useKeptFocus } from './useKeptFocus';
import { useNavigateWhileShown } from './useNavigateWhileShown';
import './FirstRunProfileScreen.css';

const VOICES = [
  { voice: 'male', sign: '♂️', name: 'register.male' },
  { voice: 'female', sign: '♀️', name: 'register.female' },
] as const;

const FIELD_NAMES = {
  username: 'register.username',
  idioma: 'register.preferredLanguage',
  voz: 'register.voiceGender',
} as const;

/** The last step of every sign-up: what an account needs before others can meet it. */
export function FirstRunProfileScreen() {
  const { t, i18n } = useTranslation();
  const navigate = useNavigateWhileShown();
  const languages = useOfferedLanguages();
  const [username, setUsername] = useState('');
  const [idioma, setIdioma] = useState<string>();
  const [voz, setVoz] = useState<string>();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');
  const missingId = useId();
  const missing = missingProfileFields({ username, idioma, voz });
  const uiLanguage = parseLanguageCode(i18n.language) ?? 'en';
  useKeptFocus(isBusy);

  async function submit(event: FormEvent) {
    event.preventDefault();
    setError('');
    setIsBusy(true);
    try {
      await finishSignUp();
    } catch (failure) {
      logger.auth.error('[PrimerArranque] No se pudo terminar el alta:', failure);
      setError(t('auth.errors.connection'));
    }
    setIsBusy(false);
  }

  async function finishSignUp() {
    // Somebody else may have the window before an answer comes, and must not get these settings.
    const signal = sessionSignal();
    const naming = await authService.ponerElNombreDeUsuario(username.trim());
    if (signal.aborted) return;
    if (!naming.success) {
      return setError(t(naming.yaEstaCogido ? 'onboarding.taken' : 'auth.errors.connection'));
    }
    const saving = await authService.updateProfile({ preferredLanguage: idioma, voiceGender: voz });
    if (signal.aborted) return;
    if (!saving.success) {
      // Both can be changed later; the name can't wait.
      logger.auth.warn('[PrimerArranque] No se pudo guardar idioma y voz:', saving.error);
    }
    await AuthStore.getState().terminarElAlta();
    navigate('/', { replace: true });
  }

  return (
    <SignInPage hasLogo={false} title={t('onboarding.title')} subtitle={t('onboarding.subtitle')}>
      <form className="sign-in-form first-run" onSubmit={submit}>
        <Input
          label={t('register.username')}
          help={t('onboarding.usernameHelp', {
            min: USERNAME_MIN_LENGTH,
            max: USERNAME_MAX_LENGTH,
          })}
          placeholder={t('register.usernamePlaceholder')}
          maxLength={USERNAME_MAX_LENGTH}
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          autoFocus
          disabled={isBusy}
          value={username}
          onChange={(event) => {
            setUsername(event.target.value);
            setError('');
          }}
        />
        <Choices
          label={t('register.preferredLanguage')}
          help={t('onboarding.languageHelp')}
          disabled={isBusy}
        >
          {languages.map(({ code, name }) => (
            <button
              key={code}
              type="button"
              lang={code}
              className="first-run-choice"
              aria-pressed={code === idioma}
              data-hinted={!idioma && code === uiLanguage}
              onClick={() => {
                setIdioma(code);
                void changeAppLanguage(code);
              }}
            >
              {name}
            </button>
          ))}
        </Choices>
        <Choices
          label={t('register.voiceGender')}
          help={t('onboarding.voiceHelp')}
          disabled={isBusy}
        >
          {VOICES.map(({ voice, sign, name }) => (
            <button
              key={voice}
              type="button"
              className="first-run-choice"
              aria-pressed={voice === voz}
              onClick={() => setVoz(voice)}
            >
              <span aria-hidden="true">{sign}</span> {t(name)}
            </button>
          ))}
        </Choices>
        <ErrorLine>{error}</ErrorLine>
        <Button
          type="submit"
          variant="primary"
          disabled={missing.length > 0}
          isLoading={isBusy}
          aria-describedby={missingId}
        >
          {t(isBusy ? 'onboarding.checking' : 'onboarding.continue')}
        </Button>
        {missing.length > 0 && (
          <p id={missingId} className="first-run-missing">
            {t('common.labelAndValue', {
              label: withoutEnd(t('files.uploadErrors.missingRequiredField')),
              value: new Intl.ListFormat(formatLocale(i18n.language)).format(
                missing.map((field) => withoutEnd(t(FIELD_NAMES[field]))),
              ),
            })}
          </p>
        )}
      </form>
      <BackToSignIn />
    </SignInPage>
  );
}

function withoutEnd(text: string): string {
  return text.replace(/\s*[:：.。]$/, '');
}

interface ChoicesProps {
  label: string;
  help: string;
  disabled: boolean;
  children: ReactNode;
}

function Choices(props: ChoicesProps) {
  const id = useId();
  return (
    <fieldset aria-describedby={id} disabled={props.disabled}>
      <legend>{props.label}</legend>
      <p id={id} className="first-run-help">
        {props.help}
      </p>
      <div className="first-run-choices">{props.children}</div>
    </fieldset>
  );
}
