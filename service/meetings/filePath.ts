/** Where the people of a meeting find its files, guests included. */
export const MEETING_FILE_PATH = '/api/messaging/files/download/';
