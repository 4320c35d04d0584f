import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { Button } from '../../core/ui';

/** Out of an unfinished sign-up, whose session a bare link would keep. */
export function BackToSignIn() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const leave = () => {
    void AuthStore.getState().logout();
    navigate('/login', { replace: true });
  };
  return (
    <p className="sign-in-links">
      <Button variant="link" size="sm" onClick={leave}>
        {t('forgot.back')}
      </Button>
    </p>
  );
}
