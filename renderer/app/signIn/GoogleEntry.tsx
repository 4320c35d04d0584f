import { useTranslation } from 'react-i18next';
import { GoogleSignInButton, type GoogleSignInButtonProps } from './GoogleSignInButton';
import { ErrorLine } from './SignInPage';
import { useNavigateWhileShown } from './useNavigateWhileShown';

interface GoogleEntryProps extends Omit<GoogleSignInButtonProps, 'alEntrar'> {
  error: string;
}

/** The other way in, below the form. */
export function GoogleEntry({ error, puedeEntrar, ...button }: GoogleEntryProps) {
  const { t } = useTranslation();
  const navigate = useNavigateWhileShown();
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
