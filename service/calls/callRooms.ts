import type { MediaRooms } from '../rooms';

/** What calls need of the media rooms. */
export type CallRooms = Pick<
  MediaRooms,
  'addressFor' | 'open' | 'pass' | 'people' | 'joinSpeaker' | 'joinAssistant' | 'remove' | 'close'
>;
