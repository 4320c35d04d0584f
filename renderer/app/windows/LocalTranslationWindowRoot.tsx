import { useTranslation } from 'react-i18next';
import { LocalTranslationScreen } from '../../calls';
import { reportRenderError } from './reportRenderError';
import { useWindowTitle } from './useWindowTitle';
import { WindowProviders } from './WindowProviders';

/** The window in which two people in one room talk through one computer. */
export function LocalTranslationWindowRoot() {
  const { t } = useTranslation();
  useWindowTitle(t('localTranslation.title'));
  return (
    <WindowProviders onError={reportRenderError}>
      <LocalTranslationScreen />
    </WindowProviders>
  );
}
