import { Trans, useTranslation } from 'react-i18next';
import { sitePageUrl } from '../../core/configuration';
import { PLANES_WEB_BASE } from '../../core/constants';
import type { ConsentName, Consents } from '../../core/session';
import { Checkbox } from '../../core/ui';
import './ConsentChecks.css';

/** The service's names of the consents are also those of the pages that explain them. */
const CHECKS = [
  { field: 'aceptaCondiciones', consent: 'terms', text: 'legal.acceptTerms' },
  { field: 'aceptaPrivacidad', consent: 'privacy', text: 'legal.acceptPrivacy' },
] as const;

interface ConsentChecksProps {
  valor: Consents;
  alCambiar(consents: Consents): void;
  /** Those without which the service refuses. */
  queFaltan?: ConsentName[];
  disabled?: boolean;
}

export function ConsentChecks({ valor, alCambiar, queFaltan = [], disabled }: ConsentChecksProps) {
  const { t, i18n } = useTranslation();
  return (
    <div className="consents">
      {CHECKS.map(({ field, consent, text }) => {
        const address = sitePageUrl(i18n.language, PLANES_WEB_BASE, consent);
        return (
          <Checkbox
            key={field}
            checked={valor[field]}
            invalid={queFaltan.includes(consent)}
            disabled={disabled}
            onChange={(checked) => alCambiar({ ...valor, [field]: checked })}
          >
            <Trans
              i18nKey={text}
              // biome-ignore lint/a11y/useAnchorContent: the translation brings it
              components={{ enlace: <a href={address} target="_blank" rel="noreferrer" /> }}
            />
          </Checkbox>
        );
      })}
      <p className="consents-notice">{t('legal.errorReportsNotice')}</p>
    </div>
  );
}
