/*
 * Renders the consent checkbox, whose translated sentence carries links to the terms and privacy
 * pages in the interface language. The parent owns the checked state.
 */
import { Trans, useTranslation } from 'react-i18next';
import { sitePageUrl } from '../../core/configuration';
import { PLANES_WEB_BASE } from '../../core/constants';
import { Checkbox } from '../../core/ui';

interface ReferralConsentProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled: boolean;
}

/** Whoever invites answers for writing to these people. */
export function ReferralConsent(props: ReferralConsentProps) {
  const { i18n } = useTranslation();
  // The anchors are empty because Trans fills them with the words between the condiciones and
  // privacidad tags of the translation.
  const linkTo = (page: string) => (
    // biome-ignore lint/a11y/useAnchorContent: the translation brings it
    <a href={sitePageUrl(i18n.language, PLANES_WEB_BASE, page)} target="_blank" rel="noreferrer" />
  );
  return (
    <Checkbox {...props}>
      <Trans
        i18nKey="referrals.consent"
        components={{ condiciones: linkTo('terms'), privacidad: linkTo('privacy') }}
      />
    </Checkbox>
  );
}
