import { useDeepLinks } from './useDeepLinks';

export function DeepLinkListener() {
  useDeepLinks();
  return null;
}
