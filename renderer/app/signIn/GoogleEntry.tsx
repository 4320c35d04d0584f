import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { GoogleSignInButton, type GoogleSignInButtonProps } from './GoogleSignInButton';
import { ErrorLine } from './SignInPage';

interface GoogleEntryProps extends Omit<GoogleSignInButtonProps, 'alEntrar'> {
  error: string;
}

/** The other way in, below the form. */
export function GoogleEntry({ error, puedeEntrar, ...button }: GoogleEntryProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <div className="google-entry">
      <p className="google-entry-or">{t('login.or')}</p>
      <GoogleSignInButton
        {...button}
        puedeEntrar={() => {
          button.onError('');
          return puedeEntrar?.() ?? true;
        }}
        alEntrar={(creada) => navigate(creada ? '/bienvenida' : '/')}
      />
      <ErrorLine>{error}</ErrorLine>
    </div>
  );
}
