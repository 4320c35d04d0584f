/*
 * Supplies the meeting records and the service that the meeting tests share. Each record is
 * complete, with unique text made from its id and the caller's fields laid over it last. The
 * service runs on a plain object holding just the operations a test names.
 */
import type { MeetingRecord, MeetingsAdapter } from '../../renderer/core/meetings';
import { MeetingsService } from '../../renderer/store';

/**
 * Read once at load, so records built at different moments have equal times.
 */
export const NOW = Date.now();

/** One that begins now. */
export function meeting(id: string, fields: Partial<MeetingRecord> = {}): MeetingRecord {
  return {
    id,
    joinCode: `code ${id}`,
    title: `Reunión ${id}`,
    organizerUserId: 'ana',
    startsAt: NOW,
    endsAt: NOW + 1000,
    timezone: 'Europe/Madrid',
    joinUrl: `https://meet.example.org/j/${id}`,
    lobbyEnabled: true,
    guestsAllowed: false,
    translationEnabled: true,
    translationControl: 'everyone',
    linkEnabled: true,
    languages: ['es', 'de'],
    status: 'scheduled',
    participants: [],
    createdAt: 1,
    updatedAt: 2,
    ...fields,
  };
}

interface ServiceOptions {
  kind?: MeetingsAdapter['kind'];
  /** Runs while an answer is on its way. */
  meanwhile?: () => Promise<void>;
}

/** The service in front of an adapter that answers each operation as told. */
export function serviceWith(
  answers: Partial<Record<keyof MeetingsAdapter, object>>,
  { kind = 'api', meanwhile }: ServiceOptions = {},
): MeetingsService {
  const operations = Object.entries(answers).map(([name, answer]) => [
    name,
    async () => {
      // Awaited before answering, so a test can change things while the request is still open.
      await meanwhile?.();
      return answer;
    },
  ]);
  return MeetingsService.start({ kind, ...Object.fromEntries(operations) });
}
