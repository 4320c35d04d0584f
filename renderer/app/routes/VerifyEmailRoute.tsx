import { useLocation, useNavigate } from 'react-router';
import { AuthStore } from '../../core/session';
import { VerifyEmailScreen } from '../signIn';

export function VerifyEmailRoute() {
  const navigate = useNavigate();
  const ownEmail = AuthStore((state) => state.user?.email);
  const { correo }: { correo?: string } = useLocation().state ?? {};
  return (
    <VerifyEmailScreen
      correo={correo ?? ownEmail ?? ''}
      alVerificarse={() => navigate('/bienvenida', { replace: true })}
    />
  );
}
