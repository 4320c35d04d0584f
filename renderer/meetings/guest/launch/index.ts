export {
  buildAppDeepLink,
  isDesktopLikeScreen,
  openDesktopApp,
  readClientPreference,
  saveClientPreference,
} from './desktopChoice';
export { type JoinLink, parseJoinLink } from './joinLink';
export { captureLaunchUrl, readLaunchUrl, reloadLaunchUrl } from './launchUrl';
