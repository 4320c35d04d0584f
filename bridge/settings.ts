/**
 * What differs from one installation to the next. The page's server writes this record into the
 * page it serves, and the main process reads the same one, so that one build serves every address.
 */
export interface RuntimeSettings {
  /** The application's version, from the package. */
  version: string;
  /** Origin of the service, such as "https://127.0.0.1:8443", without a trailing slash. */
  apiOrigin: string;
  identityProvider: {
    clientId: string;
    /** Sent in the code exchange when it is not empty. */
    clientSecret: string;
    authorizationEndpoint: string;
    tokenEndpoint: string;
  };
  sites: {
    /** Web base of join links, before "/j/" and the code. */
    meetings: string;
    /** The public site with the legal pages. */
    product: string;
    download: string;
    /** Shows a place by its "/maps?q=". */
    maps: string;
  };
  /** Ids of the accounts that may use phone numbers and calls by the assistant. */
  allowListedAccounts: string[];
}

/** Name of the page's `meta` element whose content is the record as JSON. */
export const SETTINGS_META_NAME = 'tavio-settings';
