import type { MeetingServerEvents, MessagingServerEvents } from './messagingEvents';

/** What the service says over the messaging socket besides all that has to do with meetings. */
const RELAYED: Record<Exclude<keyof MessagingServerEvents, keyof MeetingServerEvents>, true> = {
  new_message: true,
  message_sent: true,
  message_status_update: true,
  pending_message: true,
  pending_messages: true,
  app_state_confirmed: true,
  app_state_error: true,
  message_deleted: true,
  message_edited: true,
  message_error: true,
  file_expired: true,
  group_message: true,
  group_message_sent: true,
  group_message_delivered: true,
  group_message_read: true,
  group_message_error: true,
  last_read_sync: true,
  last_read_update: true,
  member_typing: true,
  user_typing: true,
  user_stop_typing: true,
  member_joined: true,
  member_left: true,
  member_removed: true,
  group_created: true,
  group_updated: true,
  group_deleted: true,
  group_call_started: true,
  group_call_participant_joined: true,
  group_call_participant_left: true,
  group_call_ended: true,
  user_profile_updated: true,
  call_translation_stopped: true,
  'phone_call.status': true,
  'phone_number.notice': true,
};

/** Whether the window's listeners hear of it. */
export function isRelayed(event: string): event is keyof MessagingServerEvents {
  return Object.hasOwn(RELAYED, event) || event.startsWith('meeting_');
}
