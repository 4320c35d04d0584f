export * from '../meetings/meetingValues';
