export { AvatarViewer, type AvatarViewerProps } from './AvatarViewer';
export { AvatarPicker, type AvatarPickerProps } from './avatarPicker';
export { AvatarService, avatarService, type OwnAvatarResult } from './avatarService';
export { isBlockableConversation, isBlocked } from './blocks';
export {
  type BlockedUser,
  type BlockedUsersPage,
  BlocksService,
  blocksService,
} from './blocksService';
export {
  type Contact,
  contactUserId,
  isCalled,
  soughtName,
  type UserInfo,
  userHandle,
  visibleUsername,
} from './contact';
export { ContactsScreen } from './contactsScreen';
export { ContactsService, contactsService } from './contactsService';
export { type ContactsState, ContactsStore, untilContactsKnown } from './contactsStore';
export { forgetPeople } from './forgetPeople';
export type { AvatarResult } from './groupAvatars';
export { toGroupRow, toMemberRow } from './groupRows';
export { GroupCreation, GroupDetails, useGroupPeople } from './groupScreens';
export {
  type GroupChanges,
  type GroupDraft,
  GroupsService,
  groupsService,
} from './groupsService';
export { type ActiveGroupCall, type GroupsState, GroupsStore, type NewGroup } from './groupsStore';
export {
  ImageProcessing,
  imageProcessing,
  type ProcessedFile,
  type ProcessedImage,
} from './imageProcessing';
export { isInCall, onBlocked, onCallChanges, onGroupsChanged } from './neededFromAbove';
export { isConversationOnline, type OnlineOverlay } from './onlineOverlay';
export { ownPresence } from './ownPresence';
export { StrangerHandle } from './StrangerHandle';
export {
  findStrangerHandle,
  isStranger,
  strangerHandle,
  useKnownContacts,
  useStrangerHandle,
  useStrangerHandles,
} from './strangers';
export { useAvatarImage } from './useAvatarImage';
export { useBlobUrlState } from './useBlobUrlState';
export { useWasLeft } from './useWasLeft';
