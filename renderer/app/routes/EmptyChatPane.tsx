import { useTranslation } from 'react-i18next';
import { Logo } from '../../core/ui';
import './EmptyChatPane.css';

export function EmptyChatPane() {
  const { t } = useTranslation();
  return (
    <div className="empty-chat">
      <Logo size={96} />
      <h1>{t('chat.welcome')}</h1>
      <p>{t('chat.selectConversation')}</p>
    </div>
  );
}
