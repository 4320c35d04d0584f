export { AppConfigProvider, useAppConfig, useAvailableLanguages } from './AppConfigProvider';
export { LanguageCodesProvider, useOfferedLanguages } from './offeredLanguages';
export { siteHomeUrl, sitePageUrl } from './siteAddresses';
