import 'i18next';
import type spanish from '../../locales/es.json';

/** Lets `t()` accept only keys of the catalogues. Spanish has them all. */
declare module 'i18next' {
  interface CustomTypeOptions {
    resources: { translation: typeof spanish };
    returnNull: false;
  }
}
