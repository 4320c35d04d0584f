import { afterEach, expect, it, vi } from 'vitest';
import { markTokenRestored } from '../../core/session';
import { fakeService, signInAs } from '../../core/testing';
import { sendClientReport } from './clientReport';

afterEach(() => vi.unstubAllGlobals());

it('reports each stage once, briefly, and to the service alone', async () => {
  const service = fakeService();
  signInAs('ana');
  markTokenRestored();
  sendClientReport(undefined, 'microphone', 'NotFoundError');
  sendClientReport('m/1', 'microphone', 'N'.repeat(100));
  sendClientReport('m2', 'microphone', 'NotFoundError');
  sendClientReport('m2', 'camera', undefined, 'guest-token');
  await vi.waitFor(() => expect(service.requests).toHaveLength(2));
  expect(service.requests).toEqual([
    {
      call: 'POST /scheduled-meetings/m2/client-report',
      authorization: 'Bearer guest-token',
      body: { stage: 'camera', error: 'Error' },
    },
    {
      call: 'POST /scheduled-meetings/m%2F1/client-report',
      authorization: 'Bearer token-of-ana',
      body: { stage: 'microphone', error: 'N'.repeat(64) },
    },
  ]);
});
