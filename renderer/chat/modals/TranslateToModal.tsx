import { useTranslation } from 'react-i18next';
import { useOfferedLanguages } from '../../core/configuration';
import type { TranslateToModalProps } from '../types';
import { ChatModal, ChoiceList } from './ChatModal';
import { languageName } from './languageName';

/** The languages into which a message can be translated. */
export function TranslateToModal(props: TranslateToModalProps) {
  const { visible, idiomaDeOrigen, onClose, onElegir } = props;
  const { t } = useTranslation();
  const languages = useOfferedLanguages().filter(({ code }) => code !== idiomaDeOrigen);
  if (!visible) return null;

  const choose = (code: string) => {
    onElegir(code);
    onClose();
  };
  return (
    <ChatModal title={t('chat.translateTo')} onClose={onClose}>
      {languages.length > 0 ? (
        <ChoiceList>
          {languages.map(({ code }) => (
            <li key={code}>
              <button type="button" className="chat-modal-choice" onClick={() => choose(code)}>
                {languageName(code, t)}
              </button>
            </li>
          ))}
        </ChoiceList>
      ) : (
        t('account.language.notLoaded')
      )}
    </ChatModal>
  );
}
