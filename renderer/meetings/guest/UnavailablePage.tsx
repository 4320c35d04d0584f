import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { siteHomeUrl } from '../../core/configuration';
import { PLANES_WEB_BASE } from '../../core/constants';
import { LOGO_GRADIENT, LOGO_TEXT_COLOR, Logo } from '../../core/ui';

/** For a link that leads nowhere, at least for now. */
export function UnavailablePage({ isOutOfReach }: { isOutOfReach: boolean }) {
  const { t } = useTranslation();
  const [title, body] = isOutOfReach
    ? [t('guest.errors.unreachableTitle'), t('guest.errors.unreachableBody')]
    : [t('guest.errors.linkNoLongerValidTitle'), t('guest.errors.linkNoLongerValidBody')];
  return (
    <main className="guest-page">
      <div className="guest-unavailable">
        <SiteLink>
          <Logo size={40} withWordmark />
        </SiteLink>
        <h1>{title}</h1>
        <p role="alert">{body}</p>
        <hr />
        <p>{t('guest.marketing.pitch')}</p>
        <SiteLink
          className="guest-unavailable-site"
          style={{ backgroundImage: LOGO_GRADIENT, color: LOGO_TEXT_COLOR }}
        >
          {t('guest.marketing.cta')} →
        </SiteLink>
      </div>
    </main>
  );
}

interface SiteLinkProps {
  className?: string;
  style?: { backgroundImage: string; color: string };
  children: ReactNode;
}

function SiteLink(props: SiteLinkProps) {
  const { i18n } = useTranslation();
  const address = siteHomeUrl(i18n.language, PLANES_WEB_BASE);
  return <a {...props} href={address} target="_blank" rel="noopener noreferrer" />;
}
